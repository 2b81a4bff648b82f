/** A file for the owner to keep; the end of its name says what it is. */
export interface BookFile {
  name: string;
  content: string | Uint8Array<ArrayBuffer>;
}
