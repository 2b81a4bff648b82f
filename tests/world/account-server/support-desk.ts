/*
 * Plays a support desk whose threads pass back and forth between the owner and the staff. GET
 * requests list threads, read one or fetch a file; POST requests carry a form that opens a thread
 * or continues one. `state` says whose turn it is: `write` hands it to the staff, `reply` to the
 * owner, and `close` ends the thread. The owner's posts are refused while it is the staff's turn,
 * and also when they would leave two of his threads open. Tests act as the staff through `add`,
 * `reply` and `close`.
 */
import { randomBytes } from 'node:crypto';
import type { Answer, WorldRequest } from '../system';

type Body = Record<string, unknown>;

interface Thread {
  id: string;
  ref: string;
  title: string;
  type: string;
  state: 'awaiting_staff' | 'awaiting_user' | 'closed';
  created_at: string;
  updated_at: string;
  last_staff_at: string | null;
  last_user_at: string | null;
  unread: boolean;
  mine: boolean;
  requester_email?: string;
  messages: Body[];
}

const MAX_IMAGE_BYTES = 2_000_000;
/**
 * The hex digits with which a file of each type must begin. A type without an entry here is
 * refused.
 */
const MAGIC: Record<string, string> = { 'image/png': '89504e47', 'image/jpeg': 'ffd8ff' };

/** The maker's staff and their threads with the owner. It decides whose turn it is. */
export class SupportDesk {
  threads: Thread[] = [];
  company: { name: string; members: number } | null = null;
  /** What was posted, part by part, in the order in which it came. */
  posts: { path: string; key: string; parts: [string, FormDataEntryValue][] }[] = [];
  private readonly files = new Map<string, File>();
  /** The first answer to each key: a repetition gets the same, and changes nothing. */
  private readonly answered = new Map<string, Body>();

  /** A thread that stands already; whatever is given replaces its defaults. */
  add(given: Partial<Thread> = {}): Thread {
    // One reading of the clock for all the times, so a new thread can't look as if it was updated
    // after it was made.
    const at = now();
    const thread: Thread = {
      id: newId(),
      ref: `QS-${20_000 + this.threads.length}`,
      title: 'البوابة بترفض فاتورة بعملة الدولار',
      type: 'problem',
      state: 'awaiting_staff',
      created_at: at,
      updated_at: at,
      last_staff_at: null,
      last_user_at: at,
      unread: false,
      mine: true,
      messages: [],
      ...given,
    };
    // The newest stands first, and `list` keeps that order. The number in `ref` comes from the
    // count before this: the third thread gets `QS-20002`.
    this.threads.unshift(thread);
    return thread;
  }

  /** The staff answers. */
  reply({ id }: { id: string }, body: string): void {
    const thread = this.find(id)!;
    // Times count in seconds: a second answer within one would look like the first.
    const last = Date.parse(thread.last_staff_at ?? '') || 0;
    // The new time is at least one second after the last. Replies at 10:00:00.200 and 10:00:00.700
    // are stamped 10:00:00 and 10:00:01. Without an earlier reply the parse gives NaN, which falls
    // back to 0, and the clock decides.
    const at = new Date(Math.max(Date.now(), last + 1000)).toISOString().replace(/\.\d+/, '');
    thread.messages.push({ id: newId(), author: 'staff', body, created_at: at, mine: false, files: [] });
    Object.assign(thread, { state: 'awaiting_user', last_staff_at: at, updated_at: at, unread: true });
  }

  /**
   * The thread must exist: with an unknown id `Object.assign` gets undefined and throws.
   */
  close({ id }: { id: string }): void {
    Object.assign(this.find(id)!, { state: 'closed', updated_at: now() });
  }

  /** What a check-in brings of it; nothing for an owner who never asked. */
  get summary(): Body | undefined {
    if (!this.threads.length) return undefined;
    const waiting = this.threads.filter(({ state }) => state === 'awaiting_user');
    // The times are UTC texts of one fixed form, so comparing them as text puts them in order of
    // time. Once two threads wait for the owner, each needs a `last_staff_at`; `reply` sets it,
    // but a thread added in that state must bring it along.
    const [newest] = waiting.toSorted((a, b) => b.last_staff_at!.localeCompare(a.last_staff_at!));
    return {
      awaiting_user: waiting.length,
      newest_staff_at: newest?.last_staff_at ?? null,
      newest_thread_id: newest?.id ?? null,
    };
  }

  async answer(request: WorldRequest): Promise<Answer> {
    if (request.method === 'POST') return this.take(request);
    const { op, id = '' } = request.query;
    const file = this.files.get(id);
    // A file that isn't there falls through to the check for `get` below and ends as NOT_FOUND.
    if (op === 'file' && file)
      return { headers: { 'Content-Type': file.type }, body: Buffer.from(await file.arrayBuffer()) };
    if (op === 'list')
      return answerWith({
        ok: true,
        threads: this.threads.map(({ messages: _, ...thread }) => thread),
        open_thread: this.openThread ?? null,
        company: this.company,
      });
    const thread = this.find(id);
    if (op !== 'get' || !thread) return answerWith(refusal('NOT_FOUND'));
    // Reading counts as seen. It is set before the answer is built, so the thread in this very
    // answer is already read.
    thread.unread = false;
    // A closed thread can be taken up again just while no other thread of the owner is open.
    // `can_reply` follows the same rule, and `continue` enforces it.
    const turn = {
      awaiting_staff: 'wait',
      awaiting_user: 'you',
      closed: this.openThread ? 'blocked' : 'reopen',
    };
    return answerWith({
      ok: true,
      thread,
      messages: thread.messages,
      turn: turn[thread.state],
      can_reply: thread.state === 'awaiting_user' || (thread.state === 'closed' && !this.openThread),
    });
  }

  private async take({ path, headers, bytes }: WorldRequest): Promise<Answer> {
    const type = String(headers['content-type']);
    // `Response` does the multipart parsing. It needs the request's own content type, because the
    // boundary between the parts is written there.
    const form = await new Response(new Uint8Array(bytes), { headers: { 'Content-Type': type } }).formData();
    const key = String(headers['idempotency-key'] ?? '');
    // Recorded before the key is looked up, so a repeated post shows up here as well.
    this.posts.push({ path, key, parts: [...form] });
    const earlier = this.answered.get(key);
    if (earlier) return answerWith({ ...earlier, replayed: true });
    const answer = path.endsWith('feedback.php') ? await this.open(form) : await this.continue(form);
    // Just successes are kept under their key. After a refusal the owner can correct the form and
    // send it with the same key, and a post without a key is handled anew each time.
    if (key && answer.ok) this.answered.set(key, answer);
    return answerWith(answer);
  }

  private async open(form: FormData): Promise<Body> {
    const [title, details] = [String(form.get('title')), String(form.get('details'))];
    if (this.openThread) return refusal('OPEN_THREAD', { thread: this.openThread });
    // Spreading counts code points and not UTF-16 units, so an emoji outside the basic plane
    // counts as one character instead of two.
    if ([...title].length < 3) return refusal('TITLE_TOO_SHORT');
    if ([...details].length < 10) return refusal('DETAILS_TOO_SHORT');
    // The image is checked before `add`, so a refused one leaves no thread behind.
    const fault = await imageFault(form);
    if (fault) return fault;
    const thread = this.add({ title, type: String(form.get('type')) });
    const has_image = this.write(thread, details, form);
    return {
      ok: true,
      ticket: { ref: thread.ref, type: thread.type, has_image },
      thread,
      image_failed: false,
      follow_url: 'https://account.quorvalen.example/account/support.php',
    };
  }

  private async continue(form: FormData): Promise<Body> {
    const thread = this.find(String(form.get('id')));
    if (!thread) return refusal('NOT_FOUND');
    if (thread.state === 'awaiting_staff') return refusal('NOT_YOUR_TURN', { state: thread.state });
    const other = this.openThread;
    // Reopening would give the owner a second open thread, so the one in the way is handed back
    // with the refusal.
    if (thread.state === 'closed' && other) return refusal('OPEN_THREAD', { thread: other });
    const fault = await imageFault(form);
    if (fault) return fault;
    const has_image = this.write(thread, String(form.get('body')), form);
    return { ok: true, message_id: thread.messages.at(-1)!.id, thread, has_image, image_failed: false };
  }

  /** The owner's words; the turn passes to the staff, and a closed thread is open again. */
  private write(thread: Thread, body: string, form: FormData): boolean {
    const image = form.get('image') as File | null;
    // The message holds just these facts about the image. The image itself goes into `files` under
    // the same id, which `answer` uses for the `file` operation.
    const file = image && { id: newId(), name: image.name, mime: image.type, bytes: image.size };
    if (file) this.files.set(file.id, image);
    const at = now();
    thread.messages.push({
      id: newId(),
      author: 'user',
      body,
      created_at: at,
      mine: true,
      files: file ? [file] : [],
    });
    Object.assign(thread, { state: 'awaiting_staff', last_user_at: at, updated_at: at });
    return file !== null;
  }

  private get openThread(): Thread | undefined {
    // Threads that aren't the owner's own don't count, so another's open thread doesn't block him.
    return this.threads.find(({ mine, state }) => mine && state !== 'closed');
  }

  private find(id: string): Thread | undefined {
    return this.threads.find((thread) => thread.id === id);
  }
}

async function imageFault(form: FormData): Promise<Body | null> {
  const image = form.get('image') as File | null;
  if (!image) return null;
  // An image of exactly 2,000,000 bytes still passes.
  if (image.size > MAX_IMAGE_BYTES) return refusal('IMAGE_TOO_LARGE', { max_bytes: MAX_IMAGE_BYTES });
  // Four bytes are enough for the longest entry in `MAGIC`. A JPEG that begins with `ffd8ffe0`
  // matches the three bytes listed for it.
  const head = Buffer.from(await image.slice(0, 4).arrayBuffer()).toString('hex');
  const magic = MAGIC[image.type];
  return magic && head.startsWith(magic) ? null : refusal('BAD_IMAGE_TYPE');
}

/**
 * The errors that have a status of their own; `answerWith` gives 422 for the others.
 */
const STATUS: Record<string, number> = { NOT_FOUND: 404, NOT_YOUR_TURN: 409, OPEN_THREAD: 409 };

function answerWith(body: Body): Answer {
  return { status: body.ok ? 200 : (STATUS[String(body.error)] ?? 422), body };
}

function refusal(error: string, details: Body = {}): Body {
  return { ok: false, error, ...details };
}

const newId = () => randomBytes(16).toString('hex');
const now = () => new Date().toISOString().replace(/\.\d+/, '');
