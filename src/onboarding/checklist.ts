import type { AccountRecord } from '../core/account/account-record';
import type { HaltRecord } from '../core/sign-gate/halt';
import { tokenFacts } from '../core/signing-app/token-view';
import type { WelcomeRecord } from '../core/whats-new';
import { isPhone } from '../shared/host-os';
import { fieldsOf, textOf } from '../shared/records';

export interface ChecklistInput {
  /** Whether the icon stands on the browser's toolbar; null when the browser doesn't tell. */
  pinned: boolean | null;
  /** The last answer to "token-status": undefined until the first, null when nothing came back. */
  host: unknown;
  account: AccountRecord | null | undefined;
  halted: HaltRecord | null | undefined;
  welcome: WelcomeRecord;
  /** The fingerprint of the token that the owner said is not theirs. */
  wrongSha: string;
}

const STEP_IDS = [1, 2, 3, 4] as const;
export type StepId = (typeof STEP_IDS)[number];
/** Pending is a step that the owner may do at any time, beside the current one. */
export type StepState = 'done' | 'current' | 'pending' | 'todo';
export type HostState = 'ok' | 'loading' | 'missing' | 'forbidden' | 'off';

export interface Step {
  id: StepId;
  state: StepState;
}

/** The plugged-in token as the page shows it. */
export interface CertSummary {
  sha: string;
  company: string;
  tax: string;
  exp: string;
  expBad: boolean;
  tries: number | null;
  locked: boolean;
  confirmed: boolean;
}

export interface ChecklistView {
  loading: boolean;
  steps: Step[];
  count: number;
  allDone: boolean;
  current: StepId | null;
  /** How long the open steps take. */
  minutes: number;
  host: HostState;
  /** Nothing is signed from where the page is open. */
  onPhone: boolean;
  cert: CertSummary | null;
  certWrong: boolean;
  pinSaved: boolean;
  macUpdate: boolean;
}

const STEP_MINUTES: Record<StepId, number> = { 1: 1, 2: 2, 3: 1, 4: 2 };
/** Pinning the icon can wait: it only comes first once nothing else is open. */
const ORDER: readonly StepId[] = [2, 3, 4, 1];
/** The token belongs into a computer: the account doesn't wait for it. */
const ORDER_ON_PHONE: readonly StepId[] = [4, 3, 1, 2];

/** What is set up and what the owner does next. */
export function view(input: ChecklistInput): ChecklistView {
  const host = hostState(input.host);
  const answer = host === 'ok' ? fieldsOf(input.host) : {};
  const cert = certSummary(answer, input);
  const done: Record<StepId, boolean> = {
    1: input.pinned === true,
    2: host === 'ok',
    3: cert?.confirmed === true && !cert.locked && !cert.expBad,
    4: input.account?.linked === true,
  };
  const open = STEP_IDS.filter((id) => !done[id]);
  const onPhone = isPhone(input.host);
  const current = (onPhone ? ORDER_ON_PHONE : ORDER).find((id) => !done[id]) ?? null;
  const state = (id: StepId): StepState => {
    if (done[id]) return 'done';
    if (id === current) return 'current';
    return id === 1 ? 'pending' : 'todo';
  };
  return {
    loading: host === 'loading',
    steps: STEP_IDS.map((id) => ({ id, state: state(id) })),
    count: STEP_IDS.length - open.length,
    allDone: open.length === 0,
    current,
    minutes: open.reduce((sum, id) => sum + STEP_MINUTES[id], 0),
    host,
    onPhone,
    cert,
    certWrong: cert !== null && !cert.confirmed && cert.sha !== '' && cert.sha === input.wrongSha,
    pinSaved: answer.pin_saved === true,
    macUpdate: answer.update_available === true,
  };
}

/** Whether something may come true that only another look at the application or the portal tells. */
export function waitsForWorld({ host, cert, current }: ChecklistView, halt: HaltRecord | undefined): boolean {
  if (host === 'ok') return current === 4 || (cert === null && halt?.code !== 'PIN_LOCKED');
  return host !== 'loading';
}

function hostState(host: unknown): HostState {
  if (host === undefined) return 'loading';
  const { error } = fieldsOf(host);
  if (error === 'HOST_NOT_INSTALLED') return 'missing';
  if (error === 'HOST_FORBIDDEN') return 'forbidden';
  return host === null || error ? 'off' : 'ok';
}

function certSummary(answer: Record<string, unknown>, input: ChecklistInput): CertSummary | null {
  if (answer.cert_sha256 === undefined) return null;
  const sha = textOf(answer.cert_sha256);
  const facts = tokenFacts(answer, input.halted);
  return {
    ...facts,
    sha,
    locked: facts.tries === 0 || input.halted?.code === 'PIN_LOCKED',
    confirmed: sha !== '' && sha === input.welcome.certOk,
  };
}
