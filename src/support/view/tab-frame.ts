import { pause } from '../../shared/pause';
import { PictureProblem, type PictureSource } from './picture-source';

/** Until the page is painted without the panel. */
const REPAINT_MS = 180;
/** The longest wait for a frame: a tab that stands still may send none. */
const FRAME_MS = 1200;

export function canCapture(): boolean {
  return typeof navigator.mediaDevices?.getDisplayMedia === 'function';
}

/**
 * The live picture of a tab that the owner chooses in the browser's own picker. With a `cover` it is this
 * page's own, and the cover stays invisible until the picture is closed.
 */
export async function capture(cover?: HTMLElement): Promise<PictureSource> {
  const stream = await share(cover !== undefined);
  const video = document.createElement('video');
  const close = () => {
    cover?.style.removeProperty('visibility');
    for (const track of stream.getTracks()) track.stop();
    video.srcObject = null;
  };
  try {
    cover?.style.setProperty('visibility', 'hidden');
    video.muted = true;
    video.srcObject = stream;
    await video.play();
    if (cover) await pause(REPAINT_MS);
    await Promise.race([new Promise((shown) => video.requestVideoFrameCallback(shown)), pause(FRAME_MS)]);
    const { videoWidth: w, videoHeight: h } = video;
    if (!w || !h) throw FAILED;
    return { source: video, w, h, close };
  } catch {
    close();
    throw FAILED;
  }
}

const FAILED = new PictureProblem('مقدرناش نصوّر التبويب. ارفع صورة بدل كده.');
/** The owner closed the picker or said no: he knows. */
const REFUSALS: readonly unknown[] = ['NotAllowedError', 'AbortError'];

async function share(ownTab: boolean): Promise<MediaStream> {
  const wish = {
    video: { displaySurface: 'browser' },
    audio: false,
    preferCurrentTab: ownTab,
    selfBrowserSurface: 'include',
    surfaceSwitching: 'exclude',
    monitorTypeSurfaces: 'exclude',
  };
  try {
    return await navigator.mediaDevices.getDisplayMedia(wish);
  } catch (failure) {
    throw REFUSALS.includes((failure as Error).name) ? new PictureProblem('') : FAILED;
  }
}
