export interface PickedFile {
  /** Readable by this application. */
  uri: string;
  fileName?: string;
  /** Bytes. */
  fileSize?: number;
  /** MIME type. */
  type?: string;
}

/**
 * "permission" is the code of a camera or gallery that the user keeps closed; `isFinal` when the system won't ask
 * again.
 */
export type PickAnswer =
  | { status: 'picked'; file: PickedFile }
  | { status: 'cancelled' }
  | { status: 'failed'; code: string; message: string; isFinal?: boolean };

export type PickSource = 'camera' | 'gallery' | 'files';

export interface Pickers {
  /** One photo, one photo or video, or one file of any kind. Fails when the picker can't be opened. */
  pick(source: PickSource): Promise<PickAnswer>;
  /** What was picked while the system had ended the application behind the picker. Handed out once. */
  interrupted(): Promise<PickedFile | null>;
}
