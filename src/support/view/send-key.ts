import { randomHex } from '../../shared/bytes';
import type { AttachedPicture } from './attachment';

/**
 * The key of what is sent: the same for the same content, by which the server knows a second try of what it
 * has already. Any change makes it a new one.
 */
export function createSendKey() {
  let sent = '';
  let key = '';
  return {
    keyFor(picture: AttachedPicture | null, ...texts: string[]): string {
      const content = JSON.stringify([...texts, picture ? `${picture.blob.size}:${picture.name}` : '']);
      if (content !== sent || !key) key = `qvn-${randomHex(16)}`;
      sent = content;
      return key;
    },
    drop() {
      key = '';
    },
  };
}
