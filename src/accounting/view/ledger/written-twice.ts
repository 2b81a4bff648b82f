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
  return ({ found, open, counted, rows }: WrittenTwice) => {
    if (!found) return nothing;
    if (open && !isAsked) isOpen = true;
    isAsked = open > 0;
    return html`<details id="acc-written-twice" class="card acc-twice" ?open=${isOpen}>
      <summary><strong>مستندات كتبتها وموجودة على البوابة</strong> ${open ? pill(`محتاج إجابتك: ${open}`, 'wait') : pill('راجعتها ✓', 'ok')}</summary>
      <div class="acc-rows">${open && counted > 1 ? allAtOnce(work, open) : nothing}${rows.map((twin) => twinRow(work, twin))}</div>
      ${partShown(rows.length, found)}
    </details>`;
  };
}

/** Older documents have but an id. */
const uuidOf = ({ uuid, id = '' }: LedgerDocument) => uuid || id;

/** The button that says of one written document, or of all that are asked about, whether the portal has it. */
function answerButton(
  work: Work,
  isOne: boolean,
  given: { text: string; of: string; isDue?: boolean; uuid?: string },
) {
  const { uuid, ...button } = given;
  const reason = isOne ? 'ترك مستند مكتوب موجود على البوابة' : 'حساب مستند مكتوب مع مستند شبهه على البوابة';
  async function change(): Promise<boolean> {
    const asked = { isOne, ...(uuid !== undefined && { uuid }) };
    const found = await work.books.ask('alikeOnPortal', asked).catch(() => []);
    const alikeTo = new Map(found);
    const mark = (doc: LedgerDocument) => {
      const alike = alikeTo.get(uuidOf(doc));
      if (!alike) return doc;
      const otherUuids = [...new Set([...(doc.otherUuids ?? []), ...alike])];
      return isOne ? { ...doc, portalUuid: alike[0]! } : { ...doc, portalUuid: '', otherUuids };
    };
    return found.length > 0 && work.change('manualDocs', (stored = []) => stored.map(mark), reason);
  }
  return changeButton({ ...button, change });
}

function allAtOnce(work: Work, open: number): TemplateResult {
  const of = String(open);
  return row({
    title: 'كل اللي تحت هو نفس المستندات اللي على البوابة؟',
    note: 'وممكن ترجع في إجابة أي مستند لوحده بعدها.',
    state: html`<div>${answerButton(work, true, { text: 'أيوه، كلهم نفس المستند', of, isDue: true })}${answerButton(work, false, { text: 'لأ، كلهم غيرها', of })}</div>`,
  });
}

function twinRow(work: Work, twin: Row): TemplateResult {
  const { own, portal, isOne, isOpen } = twin;
  const given = { of: `${own.internalId} ${own.date}`, uuid: own.uuid };
  const same = answerButton(work, true, { ...given, text: 'هما نفس المستند', isDue: isOpen });
  const two = answerButton(work, false, { ...given, text: 'دول مستندين' });
  return row({
    title: textOf(own),
    note: html`${stateOf(twin)}: ${textOf(portal)}`,
    state: html`<div>${isOne ? nothing : same}${isOne || isOpen ? two : nothing}</div>`,
  });
}

function stateOf({ portal, alike, isOne, isOpen }: Row): string {
  if (isOpen && alike > 1) return `محسوب، وعلى البوابة أكتر من مستند شبهه (${alike})، أقربهم`;
  if (isOpen)
    return portal.counts ? 'الاتنين محسوبين، وشبهه على البوابة' : 'محسوب، وشبهه على البوابة مش صالح';
  if (!isOne) return 'محسوب هو ومستند البوابة';
  return portal.counts ? 'محسوب من البوابة بس' : 'مش محسوب، لأنه على البوابة مش صالح';
}

function textOf({ internalId, counterpartyName, totalAmount, date }: Row['own']): TemplateResult {
  const party = counterpartyName ? html`<bdi>${counterpartyName}</bdi> · ` : nothing;
  return html`${ltr(internalId || '—')} · ${party}${money(totalAmount)} · ${ltr(date)}`;
}
