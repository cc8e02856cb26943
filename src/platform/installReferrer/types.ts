/** Where the app store says that this installation came from. */
export interface InstallReferrer {
  /** Written like the query of a link; fails where there is no such store. */
  read(): Promise<string>;
}
