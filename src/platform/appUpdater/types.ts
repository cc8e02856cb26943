/** Sent while a package is downloaded. */
export const UPDATE_PROGRESS_EVENT = 'CorvathUpdateProgress';

export interface UpdateProgress {
  /** Bytes. */
  received: number;
  total: number;
}

/** The device's downloader and installer of the application's own packages. Its failures carry a `code`. */
export interface AppUpdaterModule {
  getInstalledVersion(): Promise<{ versionCode: number; versionName: string }>;
  /** Gives the path of the package once that has the digest and the signature it must have. */
  download(url: string, sha256: string, size: number, file: string): Promise<string>;
  /** Whether the system lets this application install packages. */
  canInstallPackages(): Promise<boolean>;
  /** Ends when the system's installer has taken over. */
  install(path: string): Promise<unknown>;
  /** Stops the running download, which then fails with "CANCELLED". */
  cancel(): Promise<unknown>;
  /** The system's page where the user allows the installing. */
  openInstallPermissionSettings(): Promise<unknown>;
}
