/** The account server takes about 2 MB. */
const SEND_MAX_BYTES = 1_900_000;
const MAX_EDGE = 1600;

interface Size {
  w: number;
  h: number;
}

interface Rectangle extends Size {
  x: number;
  y: number;
}

/** What pictures are drawn on. */
export interface DrawingSurface<Source> {
  /** Paints all of the source over all of the surface. */
  draw(source: Source): void;
  /** Makes a part unreadable, or throws. */
  blurRect(area: Rectangle): void;
  /** Null when it cannot be encoded. */
  toBlob(type: string, quality?: number): Promise<Blob | null>;
}

export interface ShrunkPicture extends Size {
  blob: Blob;
  mime: 'image/png' | 'image/jpeg';
}

const STEPS = [
  { mime: 'image/png', share: 1 },
  { mime: 'image/jpeg', quality: 0.86, share: 1 },
  { mime: 'image/jpeg', quality: 0.8, share: 0.75 },
  { mime: 'image/jpeg', quality: 0.72, share: 0.55 },
] as const;

/**
 * Draws a picture anew, small enough to be sent: whatever else its file carried stays behind. Null when
 * even the smallest is too large. With `blurPortalTable` the invoices of a portal page are unreadable in it.
 */
export async function shrink<Source>(
  source: Source,
  size: Size,
  surfaceOf: (size: Size) => DrawingSurface<Source>,
  { blurPortalTable }: { blurPortalTable: boolean },
): Promise<ShrunkPicture | null> {
  const base = fitWithin(size, MAX_EDGE);
  for (const step of STEPS) {
    const { mime, share } = step;
    const scaled = { w: pixels(base.w * share), h: pixels(base.h * share) };
    const surface = surfaceOf(scaled);
    surface.draw(source);
    if (blurPortalTable) surface.blurRect(portalBlurRegion(scaled));
    const blob = await surface.toBlob(mime, 'quality' in step ? step.quality : undefined);
    // An encoder that lacks the type gives another one.
    if (blob?.type === mime && blob.size > 0 && blob.size <= SEND_MAX_BYTES) return { blob, mime, ...scaled };
  }
  return null;
}

/** Never larger than it was. */
export function fitWithin({ w, h }: Size, max: number): Size {
  const scale = Math.min(1, max / Math.max(pixels(w), pixels(h)));
  return { w: pixels(pixels(w) * scale), h: pixels(pixels(h) * scale) };
}

/** Where a page of the tax portal shows the invoices and their buyers. */
export function portalBlurRegion({ w, h }: Size): Rectangle {
  const x = Math.round(w * 0.04);
  const y = Math.round(h * 0.24);
  return { x, y, w: Math.min(pixels(w * 0.92), pixels(w - x)), h: Math.min(pixels(h * 0.64), pixels(h - y)) };
}

function pixels(length: number): number {
  return Math.max(1, Math.round(length));
}
