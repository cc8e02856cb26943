/** A file as the pickers name it. */
export interface FileReference {
  uri: string;
  name: string;
  type: string;
}

export interface FormParts {
  /** Adds a text as a file of the form. */
  appendText(form: FormData, field: string, file: { text: string; filename: string }): void;
  appendFile(form: FormData, field: string, file: FileReference): Promise<void>;
}
