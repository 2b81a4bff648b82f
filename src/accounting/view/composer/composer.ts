import { completeCopy } from '../../../archive/view/as-sent';
import { isCustomerLocalAccount, KEY_ACCOUNT } from '../../../core/account/account-record';
import { namedSeller } from '../../../queue/item';
import { queueTableHere } from '../../../queue/view/queue-here';
import { quietly } from '../../../shared/quietly';
import { storedRecord } from '../../../shared/storage';
import { closeDialog, openDialog } from '../../../shared/view/dialog';
import { pointTo } from '../../../shared/view/field';
import { halfWritten } from '../../../shared/view/half-written';
import { keepFocus } from '../../../shared/view/keep-focus';
import { show } from '../../../shared/view/render';
import { announce, UNEXPECTED_ERROR } from '../../../shared/view/status-line';
import type { Direction, DocumentKind, LedgerDocument } from '../../../tax-engine/ledger-document';
import { dayInMonth } from '../../../tax-engine/periods';
import {
  type CopiedDocument,
  copiedForm,
  editedForm,
  notesOnCopy,
  storedContent,
} from '../../composer/filled-form';
import { emptyForm, type ManualForm, withDirection, withKind } from '../../composer/manual-form';
import { isNote, lacksItsInvoice } from '../../composer/signing';
import type { ComposerHelp } from '../../figures/composer';
import type { Work } from '../work';
import { COMPOSER, composerDialog, FORM } from './composer-dialog';
import { type ComposerActions, type Composing, KEY_HALF_DOCUMENT } from './composing';
import { type Outcome, saveDocument } from './save';

/** On a phone the first field lies below the fold. */
const NARROW = '(max-width: 760px)';

let composing: Composing | null = null;
let isOpening = false;
const half = halfWritten(KEY_HALF_DOCUMENT);

interface Start {
  /** Of a new document; `sale` unless it is said. */
  direction?: Direction;
  edited?: LedgerDocument;
  copied?: LedgerDocument;
  /** The month of which a new document is to hold the receipts that the portal gives no more. */
  restOf?: string;
}

/** Opens the form of a new document of these books, of a copy, or of one that was entered by hand. */
export async function openComposer(work: Work, start: Start = {}): Promise<void> {
  // What is being stored comes first.
  if (composing?.isBusy) return openDialog(COMPOSER);
  if (isOpening) return;
  isOpening = true;
  try {
    composing = await begun(work, start);
    paint();
    openDialog(COMPOSER);
    const isNarrow = matchMedia(NARROW).matches;
    document
      .getElementById(isNarrow ? 'acc-man-title' : 'acc-man-party-name')
      ?.focus({ preventScroll: true });
    document.querySelector(`#${COMPOSER} .dialog-body`)?.scrollTo(0, 0);
    if (start.copied) followPortal(start.copied);
  } catch {
    announce(UNEXPECTED_ERROR, 'bad');
  } finally {
    isOpening = false;
  }
}

async function begun(work: Work, { direction = 'sale', edited, copied, restOf }: Start): Promise<Composing> {
  const { prefs, addrOverrides } = work.books.records;
  const help = await helpFor(work, (edited ?? copied)?.direction ?? direction);
  const account = await storedRecord(KEY_ACCOUNT);
  const fresh = {
    ...{ maySign: isCustomerLocalAccount(account), stored: storedContent(edited, prefs) },
    ...{ work, help, isTouched: false, left: await leftFor(work), notice: '', toCheck: '', error: '' },
    ...{ isCopy: false, copiedName: '', chosenNote: null, isBusy: false, wasSent: false },
    ...{ isUnsigned: false, unclearNumber: '', questioned: '' },
  };
  if (edited)
    return { ...fresh, form: editedForm(edited, prefs), wasSent: Boolean(edited.signingRequestedAt) };
  if (!copied) {
    const form = emptyForm(direction, help.number, prefs);
    return { ...fresh, form: restOf ? { ...form, dateIssued: dayInMonth(restOf, 31), isRest: true } : form };
  }
  const whole = await wholeOf(work, copied);
  const form = copiedForm(whole, help.number, prefs, addrOverrides);
  return {
    ...fresh,
    isCopy: true,
    copiedName: form.counterpartyName.trim(),
    ...{ form, toCheck: notesOnCopy(whole, form) },
    notice: `✓ تم نسخ بيانات الفاتورة «${copied.internalId}» وتخصيص الرقم الجديد «${help.number}» تلقائياً.`,
  };
}

/** A new document that was written and left; it belongs to its own company. */
async function leftFor(work: Work): Promise<Composing['left']> {
  const { rin } = work.books.company;
  return composing && companyIn(composing) === rin ? leftIn(composing) : ((await half.takeUp(rin)) ?? null);
}

const companyIn = ({ work }: Composing) => work.books.company.rin;

function leftIn({ form, toCheck, help, isTouched, left }: Composing): Composing['left'] {
  return isTouched && !form.id ? { form, toCheck, number: help.number } : left;
}

/** A note that was begun before its invoice was found goes on with it: only what came before the note is left. */
function leftBeside(present: Composing): Composing['left'] {
  const { before = leftIn(present) } = present.chosenNote ?? {};
  return before;
}

async function helpFor(work: Work, direction: Direction): Promise<ComposerHelp> {
  const queue = await queueTableHere();
  // Companies number alike.
  const taken = Object.values(queue)
    .filter((item) => ['', work.books.company.rin].includes(namedSeller(item)))
    .map(({ internal_id = '' }) => internal_id)
    .filter(Boolean);
  return work.books.ask('composerHelp', { direction, taken });
}

/** The portal may know more of the copied invoice than is kept here. */
function followPortal(copied: CopiedDocument): void {
  const copy = composing?.form;
  const isAsCopied = () => composing?.form === copy && !composing?.isBusy;
  const use = (whole: CopiedDocument) => {
    const { prefs, addrOverrides } = composing!.work.books.records;
    const form = { ...copiedForm(whole, copy!.internalId, prefs, addrOverrides), kind: copy!.kind };
    set({ form, toCheck: notesOnCopy(whole, form) });
  };
  quietly(() => completeCopy(copied, isAsCopied, use));
}

/**
 * The ledger has the portal's documents without their lines, and of what was signed here no id of the portal until it
 * reads that again.
 */
async function wholeOf(work: Work, doc: CopiedDocument): Promise<CopiedDocument> {
  if (!doc.lines) return work.books.ask('wholeDocument', doc as LedgerDocument);
  const sent = (await queueTableHere())[doc.queueItem ?? ''];
  return sent ? { ...doc, portalUuid: sent.eta_uuid || sent.uuid } : doc;
}

function paint(): void {
  const region = document.getElementById('acc-manual-bg');
  if (region && composing) show(region, composerDialog(composing, actions));
}

function set(changes: Partial<Composing>): void {
  if (!composing) return;
  composing = { ...composing, ...changes };
  // What is being stored may be there though the page is closed meanwhile.
  half.keep(companyIn(composing), composing.isBusy ? composing.left : leftIn(composing));
  paint();
}

/** Asks the books, and drops the answer when the owner went on to another document meanwhile. */
async function withHelp(use: (help: ComposerHelp, form: ManualForm) => Partial<Composing>): Promise<void> {
  if (!composing) return;
  const { work, form } = composing;
  const { direction } = form;
  const help = await helpFor(work, direction).catch(() => null);
  if (!help) return announce(UNEXPECTED_ERROR, 'bad');
  if (composing.work === work && composing.form.direction === direction)
    set({ help, ...use(help, composing.form) });
}

const change = (form: Partial<ManualForm>) => {
  if (composing) set({ form: { ...composing.form, ...form }, isTouched: true });
};

const prefsOf = ({ work }: Composing) => work.books.records.prefs;

const actions: ComposerActions = {
  change,
  async chooseDirection(direction) {
    if (!composing) return;
    change(withDirection(composing.form, direction as Direction, prefsOf(composing)));
    await withHelp(({ number }, form) => ({
      notice: '',
      ...(!form.id && { form: { ...form, internalId: number } }),
    }));
  },
  async chooseKind(kind) {
    if (!composing) return;
    const { direction } = composing.form;
    const form = withKind(composing.form, kind as DocumentKind, prefsOf(composing));
    // Who has chosen the kind, and no more, has written nothing that could be left behind.
    const isTouched = composing.isTouched || composing.isCopy || form.copiedUuid !== '';
    const before = leftBeside(composing);
    set({ form, isTouched, chosenNote: isNote(form) ? { kind: form.kind, before } : null });
    // A release from the customs is a purchase, with the number of its certificate.
    if (composing.form.direction !== direction) await withHelp(() => ({ notice: '' }));
  },
  renumber: () =>
    withHelp(({ number }, form) => ({ form: { ...form, internalId: number }, isTouched: true })),
  async copy(doc, tell) {
    if (!composing) return;
    const { work } = composing;
    const { prefs, addrOverrides } = work.books.records;
    const whole = await wholeOf(work, doc).catch(() => null);
    if (!whole) return announce(UNEXPECTED_ERROR, 'bad');
    const { form: before, chosenNote } = composing;
    const left = leftBeside(composing);
    await withHelp(({ number }) => {
      const copied = copiedForm(whole, number, prefs, addrOverrides);
      const form = { ...copied, kind: chosenNote?.kind ?? copied.kind };
      const toCheck = notesOnCopy(whole, form);
      const copiedName = form.counterpartyName.trim();
      return {
        ...{ form, toCheck, left, copiedName, notice: tell(number), error: '', isTouched: false },
        chosenNote: chosenNote && { kind: chosenNote.kind },
      };
    });
    if (composing.form !== before) followPortal(whole);
  },
  async takeUpLeft() {
    if (!composing?.left) return;
    const { form, toCheck, number: given } = composing.left;
    const chosenNote = lacksItsInvoice(form) ? { kind: form.kind, before: null } : null;
    set({ form, toCheck, left: null, isTouched: true, notice: '', copiedName: '', chosenNote });
    // Another document may have it since; one that the owner wrote stays.
    if (form.internalId === given)
      await withHelp(({ number }, present) => ({ form: { ...present, internalId: number } }));
  },
  close: () => closeDialog(COMPOSER),
  async save(wantsSigning) {
    const form = document.getElementById(FORM) as HTMLFormElement | null;
    // The browser itself shows what is wrong with a figure.
    if (!composing || composing.isBusy || !form?.reportValidity()) return;
    const pressed = document.activeElement;
    set({ isBusy: true, error: '' });
    if (!composing.form.internalId.trim()) await actions.renumber();
    const { missing, ...changes } = await saveDocument(composing, wantsSigning).catch(
      (): Outcome => ({ missing: { text: UNEXPECTED_ERROR } }),
    );
    set({ ...changes, isBusy: false, error: missing?.text ?? '' });
    if (!missing) return closeDialog(COMPOSER);
    // The owner may have closed the form before he could know.
    openDialog(COMPOSER);
    keepFocus(pressed);
    if (missing.field) pointTo(document.getElementById(missing.field), 'acc-man-err');
  },
};
