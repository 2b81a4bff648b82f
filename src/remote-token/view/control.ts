import type { Failure } from '../../shared/messages';
import { fieldsOf, textOf } from '../../shared/records';
import { announce } from '../../shared/view/status-line';
import type { RtStatus, SandboxResult } from '../messages';
import type { RtPolicy } from '../records';
import { runLiveSandboxRoundTrip } from '../sandbox';
import { ask, codeOf } from './ask';
import { outcomeText, problem, reasonFor } from './texts';

export interface Told {
  text: unknown;
  tone: 'ok' | 'bad';
}

export interface RemoteState {
  /** Null until the worker has answered. */
  status: RtStatus | null;
  /** What is under way: an operation, or one with the id that it is about. */
  busy: ReadonlySet<string>;
  /** The last code made here. */
  code: string;
  host: Told | null;
  client: Told | null;
  /** Why an approval failed, by request. */
  refusals: Readonly<Record<string, string>>;
  sandbox: 'running' | SandboxResult | { failed: string } | null;
}

/** As long as the account server takes a code. */
const CODE_MS = 10 * 60_000;

/** What the view's buttons do. Each repaints from a fresh answer of the worker when it is through. */
export class RemoteControl {
  state: RemoteState = {
    status: null,
    busy: new Set(),
    code: '',
    host: null,
    client: null,
    refusals: {},
    sandbox: null,
  };
  private asked = 0;
  /** The pairs that waited before the code on show was made. */
  private older: string[] = [];

  constructor(private readonly paint: (state: RemoteState) => void) {}

  change(changes: Partial<RemoteState>): void {
    this.state = { ...this.state, ...changes };
    this.paint(this.state);
  }

  async refresh(): Promise<void> {
    const turn = ++this.asked;
    const status = await ask('status', {});
    // An answer to an earlier question is older than what shows.
    if (!status?.ok || turn !== this.asked) return;
    const come = newcomer(this.state.status, status);
    const text = `✓ تم الإقران مع «${come}».`;
    this.change({ status, ...(come && { code: '', host: { text, tone: 'ok' } }) });
  }

  poll(): Promise<void> {
    return this.during('poll', async () => {
      const answer = await ask('host_poll', {});
      await this.refresh();
      if (!answer?.ok) return announce(problem(codeOf(answer)), 'bad');
      if (answer.refused) return announce(reasonFor(answer.refused) || 'وصل طلب مش سليم، ومش هيتوقّع.', 'bad');
      if (answer.pending.length === 0) announce('مفيش طلبات توقيع جديدة.', 'muted');
    });
  }

  decide(req_id: string, approve: boolean): Promise<void> {
    return this.during(req_id, async () => {
      this.refuse(req_id, '');
      const answer = await ask('host_decide', { req_id, approve });
      await this.refresh();
      if (answer?.ok) return announce(...outcomeText(answer));
      const text = problem(codeOf(answer));
      const stays = this.state.status?.pendingApprovals.some((approval) => approval.req_id === req_id);
      if (stays) this.refuse(req_id, text);
      else announce(text, 'bad');
    });
  }

  revoke(pair_id: string): Promise<void> {
    return this.during(pair_id, async () => {
      const isShown = waitingIn(this.state.status).includes(pair_id) && !this.older.includes(pair_id);
      const answer = await ask('pair_revoke', { pair_id });
      if (isShown) this.change({ code: '', host: null });
      await this.refresh();
      if (answer?.ok) announce('اتلغت صلاحية الجهاز.');
      else announce('الجهاز ده مابقاش يقدر يوقّع من هنا، بس السيرفر لسه ماعرفش. اضغط إلغاء تاني.', 'bad');
    });
  }

  createPair(policy: RtPolicy, host_label: string): Promise<void> {
    return this.during('create', async () => {
      const stored = await ask('policy_set', policy);
      const answer = stored?.ok ? await ask('pair_create', { host_label }) : stored;
      const code = textOf(fieldsOf(answer).pair_code);
      if (answer?.ok && code) {
        const text =
          '✓ كود الإقران جاهز (لمرة واحدة، وصالح 10 دقايق). اكتبه على جهازك التاني أو جهاز المحاسب.';
        this.older = waitingIn(this.state.status);
        this.change({ code, host: { text, tone: 'ok' } });
        setTimeout(() => void this.endCode(code), CODE_MS);
      } else {
        const error = codeOf(answer);
        const logIn = `سجّل الدخول بحسابك أولاً لإنشاء كود الإقران السحابي المشفّر (${error}).`;
        this.change({ host: { text: error === 'NOT_LINKED' ? logIn : problem(error), tone: 'bad' } });
      }
      await this.refresh();
    });
  }

  private async endCode(code: string): Promise<void> {
    // Another device may have come with it since.
    await this.refresh();
    if (this.state.code === code)
      this.change({ code: '', host: { text: 'كود الإقران انتهى. اعمل كود جديد.', tone: 'bad' } });
  }

  /** Resolves true once the two devices are paired. */
  async joinPair(pair_code: string, client_label: string): Promise<boolean> {
    let isPaired = false;
    await this.during('join', async () => {
      const answer = await ask('pair_join', { pair_code, client_label });
      isPaired = Boolean(answer?.ok);
      const error = codeOf(answer);
      const text = isPaired
        ? '✓ تم الإقران المشفّر طرف-لطرف بنجاح! اضغط «توقيع» على البوابة من هنا، والجهاز التاني يوافق ويوقّع.'
        : reasonFor(error) || `تعذّر الإقران: تأكد من صحة الكود وعدم انتهاء صلاحيته (${error}).`;
      this.change({ client: { text, tone: isPaired ? 'ok' : 'bad' } });
      await this.refresh();
    });
    return isPaired;
  }

  testSandbox(): Promise<void> {
    return this.during('sandbox', async () => {
      this.change({ sandbox: 'running' });
      // Without the worker the page tries it by itself.
      const result = (await ask('sandbox_test', {})) ?? (await runLiveSandboxRoundTrip().catch(failed));
      const { detail, error } = fieldsOf(result);
      this.change({
        sandbox: 'durationMs' in result && result.ok ? result : { failed: textOf(detail) || textOf(error) },
      });
      await this.refresh();
    });
  }

  private refuse(req_id: string, text: string): void {
    this.change({ refusals: { ...this.state.refusals, [req_id]: text } });
  }

  /** A second press while the first is at work does nothing. */
  private async during(work: string, step: () => Promise<unknown>): Promise<void> {
    const { busy } = this.state;
    if (busy.has(work)) return;
    this.change({ busy: new Set([...busy, work]) });
    try {
      await step();
    } finally {
      this.change({ busy: new Set([...this.state.busy].filter((other) => other !== work)) });
    }
  }
}

/** Those whose codes no device has typed yet. */
function waitingIn(status: RtStatus | null): string[] {
  const waiting = status?.pairs.filter(({ state }) => state === 'waiting_client') ?? [];
  return waiting.map(({ pair_id }) => pair_id);
}

/** The name of a device that has typed its code since; the code is used up. */
function newcomer(before: RtStatus | null, { pairs }: RtStatus): string {
  const waited = waitingIn(before);
  const come = pairs.find(({ pair_id, state }) => state === 'active' && waited.includes(pair_id));
  return come?.client_label ?? '';
}

function failed(failure: Error): Failure {
  return { ok: false, error: failure.message };
}
