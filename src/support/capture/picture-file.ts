/** The only pictures that are taken, sent or shown, with the ending of their name. */
const IMAGE_TYPES = { 'image/png': 'png', 'image/jpeg': 'jpg', 'image/webp': 'webp' } as const;
export type ImageType = keyof typeof IMAGE_TYPES;

/** The largest file that the form takes. */
export const IMAGE_MAX_BYTES = 5 * 1024 * 1024;

export function isImageType(value: unknown): value is ImageType {
  return typeof value === 'string' && Object.hasOwn(IMAGE_TYPES, value);
}

/** The name under which every picture travels: the owner's own one stays here. */
export function pictureName(mime: ImageType, base = 'screenshot'): string {
  return `${base}.${IMAGE_TYPES[mime]}`;
}

/** A file's name without its folders, marks of direction and ending, at a length that can be shown. */
export function imageName(name: string, mime: ImageType): string {
  const base = name
    .replace(/[\p{Cc}\u202A-\u202E\u2066-\u2069]/gu, '')
    .replace(/^.*[/\\]/, '')
    .replace(/\.[A-Za-z0-9]{1,5}$/, '');
  return pictureName(mime, [...base].slice(0, 40).join('') || undefined);
}

/** What a file's first bytes say that it is; neither its name nor the browser's guess counts. */
function sniffImage(head: Uint8Array): ImageType | '' {
  const startsWith = (bytes: readonly number[], at = 0) =>
    bytes.every((byte, index) => head[at + index] === byte);
  if (startsWith([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])) return 'image/png';
  if (startsWith([0xff, 0xd8, 0xff])) return 'image/jpeg';
  const isWebp = startsWith([0x52, 0x49, 0x46, 0x46]) && startsWith([0x57, 0x45, 0x42, 0x50], 8);
  return isWebp ? 'image/webp' : '';
}

/** Why a file is not taken, before anything of it is decoded; empty when it is. */
export function checkImageFile(size: number, head: Uint8Array): 'empty' | 'type' | 'big' | '' {
  if (size <= 0) return 'empty';
  if (!sniffImage(head)) return 'type';
  return size > IMAGE_MAX_BYTES ? 'big' : '';
}

export function formatBytes(size: number): string {
  const mebi = 1024 * 1024;
  if (size >= mebi) return `${Math.round((size / mebi) * 10) / 10} ميجا`;
  return `${Math.max(1, Math.round(size / 1024))} ك.ب`;
}
