import { guard } from 'lit-html/directives/guard.js';
import { ltr } from '../../../shared/view/ltr';
import { pill } from '../../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import type { LedgerDocument } from '../../../tax-engine/ledger-document';
import type { PortalTwin } from '../../../tax-engine/portal-twins';
import { changeButton } from '../parts/change-button';
import { money } from '../parts/money';
import { partShown } from '../parts/part-shown';
import { row } from '../parts/rows';
import type { Work } from '../work';
import '../parts/counted-twice.css';

/** More would take longer to paint than anybody answers at once. */
const MOST_ROWS = 50;

/**
 * The documents that the owner wrote down and that the portal has, or may have, as well. It opens by itself where he is
 * asked, and keeps his answers, which he can take back.
 */
export function writtenTwice(work: Work) {
  let asked = false;
  let isOpen = false;
  return (twins: readonly PortalTwin[]) => {
    if (!twins.length) return nothing;
    const open = twins.filter((twin) => twin.isOpen);
    if (open.length && !asked) isOpen = true;
    asked = open.length > 0;
    return guard(
      [twins],
      () => html`<details id="acc-written-twice" class="card acc-twice" ?open=${isOpen}>
        <summary><strong>مستندات كتبتها وموجودة على البوابة</strong> ${open.length ? pill(`محتاج إجابتك: ${open.length}`, 'wait') : pill('محسوبة مرة واحدة ✓', 'ok')}</summary>
        <div class="acc-rows">${open.length > 1 ? allAtOnce(work, open) : nothing}${twins.slice(0, MOST_ROWS).map((twin) => twinRow(work, twin))}</div>
        ${partShown(Math.min(twins.length, MOST_ROWS), twins.length)}
      </details>`,
    );
  };
}

type Answer = (twin: PortalTwin) => Partial<LedgerDocument>;
const ARE_ONE: Answer = ({ portal }) => ({ portalUuid: portal.uuid });
const ARE_TWO: Answer = ({ own, portal }) => ({
  portalUuid: '',
  otherUuids: [...new Set([...(own.otherUuids ?? []), portal.uuid])],
});

function answer(work: Work, twins: readonly PortalTwin[], marksOf: Answer, reason: string) {
  const marks = new Map(twins.map((twin) => [twin.own.uuid, marksOf(twin)]));
  const change = (stored: LedgerDocument[] = []) =>
    stored.map((doc) => ({ ...doc, ...marks.get(doc.uuid || doc.id || '') }));
  return () => work.change('manualDocs', change, reason);
}

const SAME = 'ترك مستند مكتوب موجود على البوابة';

function allAtOnce(work: Work, open: readonly PortalTwin[]): TemplateResult {
  return row({
    title: 'كل اللي تحت هو نفس المستندات اللي على البوابة؟',
    note: 'وممكن ترجع في إجابة أي مستند لوحده بعدها.',
    state: changeButton({
      text: 'أيوه، كلهم نفس المستند',
      isDue: true,
      of: String(open.length),
      change: answer(work, open, ARE_ONE, SAME),
    }),
  });
}

function twinRow(work: Work, twin: PortalTwin): TemplateResult {
  const { own, portal, isOne, isOpen } = twin;
  const of = `${own.internalId} ${own.dateIssued}`;
  const same = { text: 'هما نفس المستند', change: answer(work, [twin], ARE_ONE, SAME) };
  const two = {
    text: 'دول مستندين',
    change: answer(work, [twin], ARE_TWO, 'حساب مستند مكتوب مع مستند شبهه على البوابة'),
  };
  return row({
    title: textOf(own),
    note: html`${stateOf(twin)}: ${textOf(portal)}`,
    state: html`<div>${isOne ? nothing : changeButton({ ...same, of, isDue: isOpen })}${isOne || isOpen ? changeButton({ ...two, of }) : nothing}</div>`,
  });
}

function stateOf({ portal, isOne, isOpen }: PortalTwin): string {
  if (isOpen) return 'الاتنين محسوبين، وشبهه على البوابة';
  if (!isOne) return 'محسوب هو ومستند البوابة';
  return portal.status === 'valid' ? 'محسوب من البوابة بس' : 'مش محسوب، لأنه على البوابة مش صالح';
}

function textOf({ internalId, counterpartyName, totalAmount, dateIssued }: LedgerDocument): TemplateResult {
  const party = counterpartyName ? html`<bdi>${counterpartyName}</bdi> · ` : nothing;
  return html`${ltr(internalId || '—')} · ${party}${money(totalAmount)} · ${ltr(dateIssued.slice(0, 10))}`;
}
