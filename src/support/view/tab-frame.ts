import { pause } from '../../shared/pause';
import { redact } from '../request/text';
import { PictureProblem, type PictureSource } from './picture-source';

/** The longest wait for a frame: a tab that stands still may send none. */
const FRAME_MS = 1200;
/** The longest wait for this page's own picture: a busy computer sends it late. */
const OWN_PAGE_MS = 5000;

export function canCapture(): boolean {
  return typeof navigator.mediaDevices?.getDisplayMedia === 'function';
}

/**
 * The live picture of a tab that the owner chooses in the browser's own picker. With a `cover` it is this
 * page's own, and the cover stays invisible until the picture is closed, with every code that lets somebody in.
 */
export async function capture(cover?: HTMLElement): Promise<PictureSource> {
  const stream = await share(cover !== undefined);
  const video = document.createElement('video');
  const hidden = cover ? [cover, ...secretsOnPage()] : [];
  const close = () => {
    for (const { style } of hidden) style.removeProperty('visibility');
    for (const track of stream.getTracks()) track.stop();
    video.srcObject = null;
  };
  try {
    video.muted = true;
    video.srcObject = stream;
    // It begins with the first frame, which a page that stands still sends late or never.
    const begun = video.play();
    if (cover) await Promise.all([begun, uncover(video, hidden)]);
    else {
      await Promise.race([begun, pause(OWN_PAGE_MS)]);
      await Promise.race([new Promise((shown) => video.requestVideoFrameCallback(shown)), pause(FRAME_MS)]);
    }
    const { videoWidth: w, videoHeight: h } = video;
    if (!w || !h) throw FAILED;
    return { source: video, w, h, close };
  } catch {
    close();
    throw FAILED;
  }
}

/**
 * Hides these parts, and waits until the picture is without them, too. A mark that comes with the change and goes
 * again tells how old the picture is; one that never shows belongs to another tab, whose contents nobody covers.
 */
async function uncover(video: HTMLVideoElement, hidden: readonly HTMLElement[]): Promise<void> {
  const mark = document.createElement('div');
  mark.style.cssText =
    'position: fixed; z-index: 9; top: 0; left: 0; width: 16px; height: 16px; background: #f0f';
  for (const { style } of hidden) style.setProperty('visibility', 'hidden');
  document.body.append(mark);
  const end = Date.now() + OWN_PAGE_MS;
  while (!isMarked(video) && Date.now() < end) {
    // Only a page that changes sends its picture.
    mark.style.width = mark.style.width === '16px' ? '17px' : '16px';
    await pause(30);
  }
  mark.remove();
  if (Date.now() >= end) throw FAILED;
  while (isMarked(video) && Date.now() < end) await pause(30);
}

/** Recovery keys, pair codes, invites and tokens: the desk that gets the picture also keeps the owner's backups. */
function secretsOnPage(): HTMLElement[] {
  const places = document.querySelectorAll<HTMLElement>('input, textarea, code, output, pre');
  return [...places].filter((place) => {
    const text = 'value' in place ? String(place.value) : (place.textContent ?? '');
    return /\bQVN-|#k=/i.test(text) || redact(text) !== text;
  });
}

function isMarked(video: HTMLVideoElement): boolean {
  const context = new OffscreenCanvas(1, 1).getContext('2d')!;
  const scale = video.videoWidth / innerWidth;
  context.drawImage(video, 4 * scale, 4 * scale, 8 * scale, 8 * scale, 0, 0, 1, 1);
  const [red, green, blue] = context.getImageData(0, 0, 1, 1).data;
  return red! > 180 && green! < 80 && blue! > 180;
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
