import { guard } from 'lit-html/directives/guard.js';
import { ltr } from '../../../shared/view/ltr';
import { pill } from '../../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import type { LedgerDocument } from '../../../tax-engine/ledger-document';
import type { WrittenTwice } from '../../figures/written-twice';
import { changeButton } from '../parts/change-button';
import { money } from '../parts/money';
import { partShown } from '../parts/part-shown';
import { row } from '../parts/rows';
import type { Work } from '../work';
import '../parts/counted-twice.css';

type Row = WrittenTwice['rows'][number];

/**
 * The documents that the owner wrote down and that the portal has, or may have, as well. It opens by itself where he is
 * asked, and keeps his answers, which he can take back.
 */
export function writtenTwice(work: Work) {
  let isAsked = false;
  let isOpen = false;
  return ({ found, open, rows }: WrittenTwice) => {
    if (!found) return nothing;
    if (open.length && !isAsked) isOpen = true;
    isAsked = open.length > 0;
    // A key press in the ledger's search changes nothing here.
    return guard(
      [work.books],
      () => html`<details id="acc-written-twice" class="card acc-twice" ?open=${isOpen}>
        <summary><strong>مستندات كتبتها وموجودة على البوابة</strong> ${open.length ? pill(`محتاج إجابتك: ${open.length}`, 'wait') : pill('راجعتها ✓', 'ok')}</summary>
        <div class="acc-rows">${open.length > 1 ? allAtOnce(work, open) : nothing}${rows.map((twin) => twinRow(work, twin))}</div>
        ${partShown(rows.length, found)}
      </details>`,
    );
  };
}

/** By their uuids. */
type Pair = WrittenTwice['open'][number];

/** Older documents have but an id. */
const uuidOf = ({ uuid, id = '' }: LedgerDocument) => uuid || id;

function areOne(work: Work, pairs: readonly Pair[]): () => Promise<boolean> {
  const portalOf = new Map(pairs.map(({ own, portal }) => [own, portal]));
  const mark = (doc: LedgerDocument) => {
    const portalUuid = portalOf.get(uuidOf(doc));
    return portalUuid ? { ...doc, portalUuid } : doc;
  };
  return () =>
    work.change('manualDocs', (stored = []) => stored.map(mark), 'ترك مستند مكتوب موجود على البوابة');
}

function areTwo(work: Work, { own, portal }: Pair): () => Promise<boolean> {
  const mark = (doc: LedgerDocument) =>
    uuidOf(doc) === own
      ? { ...doc, portalUuid: '', otherUuids: [...new Set([...(doc.otherUuids ?? []), portal])] }
      : doc;
  const reason = 'حساب مستند مكتوب مع مستند شبهه على البوابة';
  return () => work.change('manualDocs', (stored = []) => stored.map(mark), reason);
}

function allAtOnce(work: Work, open: readonly Pair[]): TemplateResult {
  const text = 'أيوه، كلهم نفس المستند';
  return row({
    title: 'كل اللي تحت هو نفس المستندات اللي على البوابة؟',
    note: 'وممكن ترجع في إجابة أي مستند لوحده بعدها.',
    state: changeButton({ text, of: String(open.length), isDue: true, change: areOne(work, open) }),
  });
}

function twinRow(work: Work, { own, portal, isOne, isOpen }: Row): TemplateResult {
  const pair = { own: own.uuid, portal: portal.uuid };
  const of = `${own.internalId} ${own.date}`;
  const same = changeButton({ text: 'هما نفس المستند', of, isDue: isOpen, change: areOne(work, [pair]) });
  const two = changeButton({ text: 'دول مستندين', of, change: areTwo(work, pair) });
  return row({
    title: textOf(own),
    note: html`${stateOf({ portal, isOne, isOpen })}: ${textOf(portal)}`,
    state: html`<div>${isOne ? nothing : same}${isOne || isOpen ? two : nothing}</div>`,
  });
}

function stateOf({ portal, isOne, isOpen }: Omit<Row, 'own'>): string {
  if (isOpen) return 'الاتنين محسوبين، وشبهه على البوابة';
  if (!isOne) return 'محسوب هو ومستند البوابة';
  return portal.counts ? 'محسوب من البوابة بس' : 'مش محسوب، لأنه على البوابة مش صالح';
}

function textOf({ internalId, counterpartyName, totalAmount, date }: Row['own']): TemplateResult {
  const party = counterpartyName ? html`<bdi>${counterpartyName}</bdi> · ` : nothing;
  return html`${ltr(internalId || '—')} · ${party}${money(totalAmount)} · ${ltr(date)}`;
}
