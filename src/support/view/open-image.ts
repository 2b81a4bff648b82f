import { fromBase64 } from '../../shared/bytes';

/** Until then the new tab has long read it. */
const ADDRESS_MS = 60_000;

/** Shows a picture in a tab of its own. */
export function openImage(b64: string, type: string): void {
  const address = URL.createObjectURL(new Blob([fromBase64(b64) ?? ''], { type }));
  open(address, '_blank', 'noopener');
  setTimeout(() => URL.revokeObjectURL(address), ADDRESS_MS);
}
