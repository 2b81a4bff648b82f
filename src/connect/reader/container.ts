import { contentOf, type FileFault, type Inflate, inflateRaw, MAX_BYTES, walkZip } from './zip';

export interface ContainerOptions {
  inflate?: Inflate;
  /** Gets every XML part's name and text, once all parts have passed. */
  parseXml?(name: string, text: string): void;
}

type ContainerReply =
  { ok: true; parsed: boolean; parts: number } | { ok: false; error: FileFault; parsed: false };

/** A declaration can make a small text expand without end or point outside the file; no spreadsheet has one. */
const DECLARATION = /<!(?:doctype|entity)/i;
const XML_PART = /\.(?:xml|rels)$/i;

/** Checks a workbook's container whole before any of its XML is looked at. */
export async function readXlsx(
  bytes: Uint8Array<ArrayBuffer>,
  { inflate = inflateRaw, parseXml }: ContainerOptions = {},
): Promise<ContainerReply> {
  const walked = walkZip(bytes);
  if ('error' in walked) return { ok: false, error: walked.error, parsed: false };
  // What a file owns up to is refused unread; the room below holds for one that lies about it.
  if (walked.parts.reduce((total, part) => total + part.uncomp, 0) > MAX_BYTES)
    return { ok: false, error: 'FILE_TOO_LARGE', parsed: false };
  const texts: [name: string, text: string][] = [];
  let room = MAX_BYTES;
  for (const part of walked.parts) {
    const content = await contentOf(part, inflate, room);
    if (!content) return INVALID;
    room -= content.length;
    const text = new TextDecoder().decode(content);
    if (DECLARATION.test(text)) return INVALID;
    if (!XML_PART.test(part.name)) continue;
    if (!text) return INVALID;
    texts.push([part.name, text]);
  }
  if (texts.length === 0) return INVALID;
  if (parseXml) for (const [name, text] of texts) parseXml(name, text);
  return { ok: true, parsed: Boolean(parseXml), parts: texts.length };
}

const INVALID = { ok: false, error: 'FILE_INVALID', parsed: false } as const;
