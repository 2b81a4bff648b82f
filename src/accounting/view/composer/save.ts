import { pageNeighbours } from '../../../navigation/view/page-neighbours';
import { navigate } from '../../../navigation/view/router';
import type { QueueItem } from '../../../queue/records';
import { queueTableHere } from '../../../queue/view/queue-here';
import { WHICH_SALE } from '../../../quick-invoice/quick-message';
import { tellOutcome } from '../../../quick-invoice/view/outcome';
import { quietly } from '../../../shared/quietly';
import { isolated } from '../../../shared/text';
import { errorText, send } from '../../../shared/view/send';
import { announce, NOT_STORED } from '../../../shared/view/status-line';
import type { LedgerDocument } from '../../../tax-engine/ledger-document';
import { normalizeManualDocument } from '../../../tax-engine/manual-document';
import { marksOf } from '../../../tax-engine/merge-ledger';
import { declaredBefore, filedReturnOf } from '../../composer/declared-before';
import { storedContent } from '../../composer/filled-form';
import { draftOf } from '../../composer/manual-form';
import { type Missing, missingIn } from '../../composer/missing';
import { canBeSigned, isNote, lacksNumber, missingForSigning, signingRequest } from '../../composer/signing';
import { nameOf } from '../company-name';
import { markUpdated } from '../live-reload';
import type { Work } from '../work';
import { workspace } from '../workspace';
import type { Composing } from './composing';

export type Outcome = Partial<Composing> & {
  /** What keeps the form open. */
  missing?: Missing;
};

/** Stores the document in the books that it was written for, and hands it to signing when that is wanted. */
export async function saveDocument(composing: Composing, wantsSigning: boolean): Promise<Outcome> {
  const { work, form, help, copiedName, questioned } = composing;
  const written = normalizeManualDocument(draftOf(form));
  const { copiedUuid, isRest } = form;
  const doc = {
    ...written,
    ...(copiedUuid && { copiedUuid }),
    ...(isRest && written.direction === 'sale' && { isRest }),
  };
  const isSigned = wantsSigning && canBeSigned(form);
  const missing =
    missingIn(form, doc) ?? (isSigned ? (sentBefore(composing, doc) ?? missingToSign(composing)) : null);
  if (missing) return { missing };
  const copied = isSigned ? await replaceable(composing) : undefined;
  if (copied && !form.sameSale)
    return { form: { ...form, sameSale: '' }, missing: { text: WHICH_SALE, field: 'acc-man-same' } };
  const declared = composing.mayMove ? null : declaredBefore(form, composing.work.books.records);
  if (declared) return { missing: declared, mayMove: true };
  const question = isSigned && lacksNumber(form, help.parties, copiedName);
  if (question && question.text !== questioned) return { missing: question, questioned: question.text };

  const reason = `حفظ مستند يدوي (${doc.internalId})`;
  const sent = isSigned ? { ...doc, signingRequestedAt: Date.now() } : doc;
  const refused = await keepDocument(composing, sent, reason);
  if (refused) return refused;
  markUpdated();
  rememberRate(work, doc, reason);
  if (isSigned) return sign(composing, doc, form.sameSale === 'yes' ? copied?.id : undefined);
  const filed = filedReturnOf(doc.monthKey, work.books.records);
  const news = filed ? ` إقرار ${isolated(filed)} اتقدّم: لو المستند ده غيّر أرقامه، عدّله.` : '';
  announce(`المستند ${doc.internalId} محفوظ في ${booksOf(work)}.${news}`, filed ? 'wait' : 'ok');
  return { isTouched: false };
}

/** By name where another company's are on show by now: the document is not to be found in those. */
function booksOf({ books: { company } }: Work): string {
  const isOnShow = workspace.books?.company.rin === company.rin;
  return isOnShow ? 'الدفاتر' : `دفاتر «${nameOf(company)}»`;
}

/** The copied invoice, if its row in the queue offers a copy in its place. */
async function replaceable({ form, work }: Composing): Promise<QueueItem | undefined> {
  const stored = work.books.records.manualDocs.find(({ id }) => id === form.id);
  const copied = form.copiedUuid || stored?.copiedUuid;
  if (!copied || isNote(form)) return undefined;
  const items = Object.values(await queueTableHere());
  return items.find((item) => item.awaits_copy && (item.eta_uuid || item.uuid) === copied);
}

/** Under another number it would be a second invoice. */
function sentBefore({ unclearNumber }: Composing, { internalId }: LedgerDocument): Missing | null {
  if (!unclearNumber || unclearNumber === internalId) return null;
  return {
    text: `المستند ممكن يكون وصل للتوقيع برقم ${unclearNumber}. سيب الرقم زي ما هو، أو راجع طابور الفواتير الأول.`,
    field: 'acc-man-invno',
  };
}

/** The sale would be invoiced twice. */
const MAY_BE_THERE =
  'شبه المستند ده موجود على البوابة. قول الأول في دفتر الفواتير هما نفس المستند ولا لأ، عشان الفاتورة ما تتبعتش مرتين.';

function missingToSign({ work, form }: Composing): Missing | null {
  const isDoubted = work.books.outline.doubts.some(({ uuid }) => uuid === form.id);
  return isDoubted ? { text: MAY_BE_THERE } : missingForSigning(form);
}

const CHANGED_MEANWHILE =
  'المستند ده اتغيّر أو اتحذف من صفحة تانية بعد ما فتحته هنا، ولسه محفظناش حاجة. لو عايز اللي مكتوب هنا يحل محله اضغط حفظ تاني.';

/** An edited document keeps its place, and what is known of it on the portal. Null once it is stored. */
async function keepDocument(
  { work, stored: known }: Pick<Composing, 'work' | 'stored'>,
  doc: LedgerDocument,
  reason: string,
): Promise<Outcome | null> {
  let stored = known;
  const keep = (docs: LedgerDocument[] = []) => {
    const place = docs.findIndex(({ id, uuid }) => (id || uuid) === doc.id);
    const before = docs[place];
    stored = storedContent(before, work.books.records.prefs);
    if (stored !== known) throw new Error('CHANGED_MEANWHILE');
    if (!before) return [doc, ...docs];
    return docs.with(place, { ...marksOf(before), ...doc });
  };
  if (await work.change('manualDocs', keep, reason)) return null;
  return { stored, missing: { text: stored === known ? NOT_STORED : CHANGED_MEANWHILE } };
}

/** For the next document in that currency. */
function rememberRate(work: Work, { currency = 'EGP', fxRate = 0 }: LedgerDocument, reason: string): void {
  if (currency === 'EGP' || work.books.records.prefs.fxRates[currency] === fxRate) return;
  void work.change(
    'prefs',
    (prefs = {}) => ({ ...prefs, fxRates: { ...prefs.fxRates, [currency]: fxRate } }),
    reason,
  );
}

const IN_QUEUE = 'DUPLICATE_INVOICE_DIFFERENT_CONTENT';

/** The document is stored by now, whatever becomes of this. */
async function sign(
  { work, form, unclearNumber }: Composing,
  doc: LedgerDocument,
  copy_of: string | undefined,
): Promise<Outcome> {
  const request = signingRequest(form, doc, work.books.records.prefs, work.books.company);
  const answer = await send('local-quick-invoice-create', {
    invoice: { ...request, ...(copy_of && { copy_of }) },
    approve_now: true,
    sign_now: true,
  });
  const stored = storedContent(doc, work.books.records.prefs);
  const reason = `حفظ مستند يدوي (${doc.internalId})`;
  if (answer?.ok) {
    await keepDocument({ work, stored }, { ...doc, queueItem: answer.id }, reason);
    quietly(() => pageNeighbours.backup?.scheduleActionGroupBackup('إصدار واعتماد فاتورة للتوقيع'));
    navigate('queue');
    tellOutcome(answer, true);
    return { isTouched: false };
  }
  if (unclearNumber && answer?.error === IN_QUEUE) {
    navigate('queue');
    announce(`الفاتورة ${doc.internalId} موجودة في الطابور بالفعل.`, 'ok');
    return { isTouched: false };
  }
  const text = refusal(doc.internalId, answer);
  const unsent = { ...doc, signingRequestedAt: undefined };
  if (answer) await keepDocument({ work, stored }, unsent, reason);
  return {
    ...{
      stored,
      form: { ...form, id: doc.id! },
      isTouched: false,
      isUnsigned: true,
      unclearNumber: answer ? '' : doc.internalId,
    },
    missing: { text },
  };
}

function refusal(number: string, answer: { error: string } | null | undefined): string {
  const stored = 'المستند اتحفظ في الدفاتر';
  if (!answer) return `${stored}، لكن معرفناش وصل للتوقيع ولا لأ. اضغط تاني: مش هيتكرر.`;
  if (answer.error === 'RECEIPT_OF_CLIENT')
    return `${stored}، لكن متبعتش: الإيصال بيتبعت من نقطة بيع حسابك، والدفاتر دي لشركة تانية. لو تنفع فاتورة غيّر نوع المستند واضغط تاني.`;
  if (answer.error === IN_QUEUE)
    return `${stored}، والرقم ${number} موجود في طابور الفواتير بالفعل (${IN_QUEUE}). لو دي فاتورة تانية غيّر رقمها واضغط تاني.`;
  return `${stored}، لكن متبعتش للتوقيع (${errorText(answer)}). اضغط تاني عشان تعيد المحاولة.`;
}
