import { isNote } from '../../documents/note';
import { isolated } from '../../shared/text';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { formatMoney } from '../amounts';
import { canEdit } from '../item';
import type { QueueItem, SourceChange } from '../records';
import type { QueueRow } from '../table';
import type { QueueControl } from './queue-control';

/** Its own system has changed an invoice since it left: to what, and what its owner can do about it. */
export function changedSource(
  row: QueueRow,
  change: SourceChange,
  queue: QueueControl,
  actions: Record<'replace' | 'credit' | 'edit', (item: QueueItem) => unknown>,
): TemplateResult {
  const { item, cancellable, hasNotes } = row;
  const { before, total, currency } = change;
  const buyer = change.document?.receiver?.name;
  // The owner wrote it himself as a copy, which nothing in its system replaces.
  const isCopy = item.source === 'manual';
  const isOpenCopy = isCopy && canEdit(item);
  const isUndone = item.awaits_copy === true && !isOpenCopy;
  const isCreditable =
    !isUndone && (cancellable !== '' || hasNotes) && item.doc_kind !== 'receipt' && !isNote(item.document);
  const buttons: [text: string, act: () => void, offered: boolean][] = [
    ['إشعار دائن', () => actions.credit(item), isCreditable],
    ['إلغاء على البوابة', () => queue.askToCancel(row), cancellable !== ''],
    ['انسخها كجديدة', () => actions.replace(item), isUndone],
    ['ارفضها', () => void queue.reject([item.id]), isOpenCopy && change.isCancelled === true],
    ['عدّلها', () => actions.edit(item), isOpenCopy && !change.isCancelled],
    ['تمام، شفتها', () => void queue.seeChange(item.id), true],
  ];
  return html`<div class="row cancel">
    ${
      change.document
        ? html`<p>
            اتعدّلت في نظامها: ${buyer ? html`هناك دلوقتي باسم <bdi>${buyer}</bdi> وإجماليها` : 'إجماليها هناك دلوقتي'}
            <bdi dir="ltr">${formatMoney(total, currency)}</bdi>. لو لسه محتاجها، انسخها كجديدة ببياناتها الجديدة.
          </p>`
        : html`<p>
            ${
              change.isCancelled
                ? html`البيعة اتلغت في نظامها.`
                : isUndone && item.status !== 'cancelled'
                  ? html`رجّعتها كلها بإشعار دائن، وإجماليها في نظامها دلوقتي
                      <bdi dir="ltr">${formatMoney(total, currency)}</bdi>.`
                  : isCopy
                    ? html`إجماليها هنا <bdi dir="ltr">${formatMoney(before)}</bdi>، وفي نظامها
                      <bdi dir="ltr">${formatMoney(total, currency)}</bdi>.`
                    : html`إجماليها في نظامها اتغيّر بعد اعتمادها: كان <bdi dir="ltr">${formatMoney(before)}</bdi> وبقى
                      <bdi dir="ltr">${formatMoney(total, currency)}</bdi>.`
            }
            ${adviceFor(item, { isUndone, isCreditable, isOpenCopy, cancellable, change })}
          </p>`
    }
    ${buttons.map(([text, act, offered]) =>
      offered
        ? html`<button type="button" class="small" ?disabled=${queue.busy} @click=${act}>${text}</button>`
        : nothing,
    )}
  </div>`;
}

interface Helps {
  isUndone: boolean;
  isCreditable: boolean;
  isOpenCopy: boolean;
  cancellable: string;
  change: SourceChange;
}

function adviceFor(
  { status, doc_kind }: QueueItem,
  { isUndone, isCreditable, isOpenCopy, cancellable, change }: Helps,
): string {
  const isLess = change.total < change.before;
  const rest = isolated(formatMoney(change.before - change.total, change.currency));
  if (isOpenCopy)
    return change.isCancelled
      ? 'الفاتورة دي لسه ماراحتش للبوابة، فلو البيعة اتلغت فعلًا ارفضها.'
      : 'لو اللي في نظامها هو الصح، عدّلها قبل ما تعتمدها.';
  if (change.isCancelled && (cancellable || isCreditable)) {
    const ways = [
      cancellable && 'الغيها على البوابة',
      isCreditable && `اعمل إشعار دائن بالباقي منها، ${rest}`,
    ];
    return `لو اتلغت فعلًا، ${ways.filter(Boolean).join(' أو ')}.`;
  }
  if (isCreditable && !cancellable)
    return isLess
      ? `لو الجديد هو الصح، اعمل إشعار دائن بالفرق، ${rest}.`
      : 'لو الجديد هو الصح، اعمل إشعار دائن بالباقي منها، وبعدها انسخها كجديدة.';
  if (isUndone) return 'لو لسه محتاجها، انسخها كجديدة بالمبلغ الجديد.';
  // It is read again for that.
  if (status === 'invalid' || status === 'failed')
    return 'البوابة ماخدتهاش، فهتتحدّث بالمبلغ الجديد لوحدها خلال دقايق، وبعدها راجعها واعتمدها.';
  if (isCreditable && isLess)
    return 'لو الجديد هو الصح، اعمل إشعار دائن بالفرق، أو الغيها على البوابة وبعدها انسخها كجديدة.';
  if (isCreditable)
    return 'لو الجديد هو الصح، الغيها على البوابة أو اعمل إشعار دائن بيها كلها، وبعدها انسخها كجديدة.';
  if (cancellable) return 'لو الجديد هو الصح، الغيها على البوابة وبعدها انسخها كجديدة.';
  if (doc_kind === 'receipt')
    return 'الإيصال اتبعت زي ما اعتمدته. لو الجديد هو الصح، صلّحه بإيصال مرتجع من النظام اللي بتطلّع منه المرتجعات.';
  return 'الفاتورة زي ما اعتمدتها. أول ما البوابة تقبلها هتقدر تصلّحها من هنا.';
}
