import { platform } from './platform';
import { failureText } from './text';

/** What came of a function that was to run inside a tab's page. */
export type TabAnswer<Result> =
  | { ok: true; result: Result; documentId: string | undefined }
  | { ok: false; error: 'PAGE_UNREACHABLE' | 'PAGE_STANDS_STILL' | 'PAGE_FUNCTION_FAILED'; detail: string };

interface Target {
  tabId: number;
  /** Certain pages, which the tab may have left. */
  documentIds?: string[];
}

interface Options {
  /** "MAIN" shares the page's own variables, and its login; else the function only sees the document. */
  world?: 'MAIN' | 'ISOLATED';
  /** Scripts of the package that the page needs first. */
  files?: string[];
  /** A page behind an alert, say, runs nothing for as long as the alert stands. */
  timeoutMs?: number;
}

/**
 * Runs a function inside the tab's page and gives what it answers, also later. Never rejects. The function
 * travels as text, so it uses nothing defined outside of it; null and undefined count as its failure.
 */
export async function callInTab<Args extends unknown[], Result>(
  target: Target,
  func: (...args: Args) => Result,
  args: Args,
  { world = 'ISOLATED', files, timeoutMs }: Options = {},
): Promise<TabAnswer<NonNullable<Awaited<Result>>>> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const standstill = new Promise<null>((done) => {
    if (timeoutMs !== undefined) timer = setTimeout(done, timeoutMs, null);
  });
  const run = async () => {
    if (files) await platform.scripting.executeScript({ target, world, files });
    return platform.scripting.executeScript({ target, world, func, args });
  };
  try {
    const frames = await Promise.race([run(), standstill]);
    if (!frames) return { ok: false, error: 'PAGE_STANDS_STILL', detail: 'The page does not answer.' };
    const [frame] = frames;
    const result = frame?.result as NonNullable<Awaited<Result>> | null | undefined;
    return result === null || result === undefined
      ? { ok: false, error: 'PAGE_FUNCTION_FAILED', detail: 'The page gave no answer.' }
      : { ok: true, result, documentId: frame?.documentId };
  } catch (failure) {
    return { ok: false, error: 'PAGE_UNREACHABLE', detail: failureText(failure) };
  } finally {
    clearTimeout(timer);
  }
}
