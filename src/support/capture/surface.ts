import type { DrawingSurface } from './shrink';

const BLUR = 'blur(14px)';
/** Over the blurred part, so that it reads as covered. */
const VEIL = 'rgba(248, 249, 251, 0.35)';

/** A canvas of this size. */
export function canvasFactory({ w, h }: { w: number; h: number }): DrawingSurface<CanvasImageSource> {
  const canvas = new OffscreenCanvas(w, h);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('CANVAS_UNAVAILABLE');
  context.imageSmoothingQuality = 'high';
  return {
    draw(source) {
      // What is transparent would turn black in a JPEG.
      context.fillStyle = '#ffffff';
      context.fillRect(0, 0, w, h);
      context.drawImage(source, 0, 0, w, h);
    },
    blurRect(area) {
      const sharp = canvas.transferToImageBitmap();
      context.drawImage(sharp, 0, 0);
      context.save();
      context.beginPath();
      context.rect(area.x, area.y, area.w, area.h);
      context.clip();
      // Covered first: a blur is thin at its edges, and a browser may have none.
      context.fillStyle = '#ffffff';
      context.fillRect(area.x, area.y, area.w, area.h);
      context.filter = BLUR;
      if (context.filter === BLUR) context.drawImage(sharp, 0, 0);
      context.filter = 'none';
      context.fillStyle = VEIL;
      context.fillRect(area.x, area.y, area.w, area.h);
      context.restore();
      sharp.close();
    },
    toBlob: (type, quality) =>
      canvas.convertToBlob({ type, ...(quality !== undefined && { quality }) }).catch(() => null),
  };
}
