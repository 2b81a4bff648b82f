import { toBase64 } from '../../shared/bytes';
import { imageName } from '../capture/picture-file';
import { type ShrunkPicture, shrink } from '../capture/shrink';
import { canvasFactory } from '../capture/surface';
import { decode, PictureProblem, type PictureSource } from './picture-source';
import { capture } from './tab-frame';

export interface AttachedPicture extends ShrunkPicture {
  /** Only shown: the picture travels under a name of ours. */
  name: string;
  /** For its preview; it lives as long as the picture is held. */
  url: string;
}

export type Attachment = ReturnType<typeof createAttachment>;

const UNREADABLE = 'مقدرناش نقرا الصورة دي. جرّب صورة تانية.';
const TOO_BIG = 'الصورة كبيرة حتى بعد ما صغّرناها. صوّر جزء أصغر أو ارفع صورة تانية.';

/** The one picture of a text that the owner writes, drawn anew before it is held. */
export function createAttachment(changed: () => void, replaced: () => void) {
  let picture: AttachedPicture | null = null;
  let problem = '';
  let working = false;
  let ended = false;

  const hold = (next: AttachedPicture | null) => {
    if (picture) URL.revokeObjectURL(picture.url);
    picture = next;
  };

  /** What fails leaves the picture that was held. */
  async function attach(
    open: () => Promise<PictureSource>,
    name: string,
    { blurPortalTable = false } = {},
  ): Promise<void> {
    if (working || ended) return;
    working = true;
    problem = '';
    changed();
    try {
      const shrunk = await prepare(await open(), blurPortalTable);
      if (!shrunk) problem = TOO_BIG;
      else if (!ended) {
        hold({ ...shrunk, name: imageName(name, shrunk.mime), url: URL.createObjectURL(shrunk.blob) });
        replaced();
      }
    } catch (failure) {
      problem = failure instanceof PictureProblem ? failure.message : UNREADABLE;
    }
    working = false;
    changed();
  }

  return {
    get picture() {
      return picture;
    },
    get problem() {
      return problem;
    },
    get working() {
      return working;
    },
    takeFile: (file: File) => attach(() => decode(file), file.name),
    /** Of a tab of the tax portal, with its invoices made unreadable. */
    captureTab: () => attach(capture, 'portal-tab', { blurPortalTable: true }),
    captureThisPage: (cover: HTMLElement) => attach(() => capture(cover), 'quorvalen-screen'),
    remove() {
      hold(null);
      problem = '';
      replaced();
      changed();
    },
    /** The text is gone: a picture that is still on its way is dropped, too. */
    end() {
      ended = true;
      hold(null);
    },
  };
}

async function prepare({ source, w, h, close }: PictureSource, blurPortalTable: boolean) {
  try {
    return await shrink(source, { w, h }, canvasFactory, { blurPortalTable });
  } finally {
    close();
  }
}

/** As a message carries it. */
export async function encoded({ blob, mime }: AttachedPicture) {
  return { b64: toBase64(new Uint8Array(await blob.arrayBuffer())), mime };
}
