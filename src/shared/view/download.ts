/** How long the browser gets to take the file over. */
const RELEASE_MS = 1500;

/** Offers a file for the owner to keep. False when it could not be made, so that nobody is told that it was saved. */
export function downloadBlob(
  name: string,
  content: string | Uint8Array<ArrayBuffer> | Blob,
  type = 'application/octet-stream',
): boolean {
  try {
    const address = URL.createObjectURL(content instanceof Blob ? content : new Blob([content], { type }));
    const link = Object.assign(document.createElement('a'), { href: address, download: name, hidden: true });
    document.body.append(link);
    link.click();
    link.remove();
    setTimeout(() => URL.revokeObjectURL(address), RELEASE_MS);
    return true;
  } catch {
    return false;
  }
}

export function downloadCsv(name: string, text: string): boolean {
  return downloadBlob(name, text, 'text/csv;charset=utf-8');
}
