/** Style sheets are bundled with the script that imports them. */
declare module '*.css';

/** A font that a script carries in itself. */
declare module '*.woff2' {
  const data: Uint8Array<ArrayBuffer>;
  export default data;
}
