import { checkImageFile } from '../capture/picture-file';
import { notAPicture, tooLarge } from '../thread/outcome';

/** A picture that can be drawn, until it is closed. */
export interface PictureSource {
  source: CanvasImageSource;
  w: number;
  h: number;
  close(): void;
}

/** Tells the owner why there is no picture; an empty text says nothing. */
export class PictureProblem extends Error {}

/** Reads a file that the owner gave. Its first bytes decide what it is, not its name. */
export async function decode(file: File): Promise<PictureSource> {
  const head = new Uint8Array(await file.slice(0, 16).arrayBuffer());
  const problem = checkImageFile(file.size, head);
  if (problem === 'empty') throw new PictureProblem('الملف فاضي. اختار صورة تانية.');
  if (problem === 'big') throw new PictureProblem(tooLarge(file.size));
  const bitmap = problem ? null : await createImageBitmap(file).catch(() => null);
  if (!bitmap) throw new PictureProblem(notAPicture(file.name));
  return { source: bitmap, w: bitmap.width, h: bitmap.height, close: () => bitmap.close() };
}
