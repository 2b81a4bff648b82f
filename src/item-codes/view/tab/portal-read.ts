/*
 * Asks the portal for the company's codes and activities and draws the card and buttons that start
 * this. One closure holds the reading flag and the last message, so the buttons made by button and
 * the one on the card are disabled together and share one result line. A read sets the flag,
 * paints, waits for the reply, clears the flag and paints the outcome through say. The figures on
 * the card come from state and the rows passed in, not from the reply.
 */
import { pageNeighbours } from '../../../navigation/view/page-neighbours';
import { CODES, counted } from '../../../shared/arabic-count';
import { faultText } from '../../../shared/not-on-phone';
import { quietly } from '../../../shared/quietly';
import { noteLine } from '../../../shared/view/field';
import { icon } from '../../../shared/view/icon';
import { keepingFocus } from '../../../shared/view/keep-focus';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { send } from '../../../shared/view/send';
import { type PortalRow, portalRows } from '../../portal-rows';
import { type CodesState, type Message, SILENT } from './codes-state';

/** Brings the company's codes, requests and activities from the portal; the first thing that an owner does here. */
export function createPortalRead(state: CodesState) {
  // Disables the buttons while a request is out; a change shows only with the next paint, which
  // say brings.
  let reading = false;
  let message: Message = SILENT;

  const say = (next: Message) => {
    message = next;
    state.paint();
  };

  // thenShowThem is true for the large button on the card, which leads on to the list, and false
  // for the others, which leave the owner where he is.
  const read = async (thenShowThem: boolean) => {
    reading = true;
    say({ text: 'جاري قراءة أنشطتك وأكوادك وحالة الطلبات من البوابة…', tone: 'ready' });
    const reply = await send('portal-code-list', { openIfNeeded: true });
    // Cleared before the reply is looked at, so each of the outcomes below is painted with the
    // buttons enabled again.
    reading = false;
    if (!reply?.ok) {
      const text = `افتح بوابة الفاتورة الإلكترونية وسجّل دخول (أو فعّل الدخول التلقائي) لتحديث الأكواد (${reply?.error ?? ''}).`;
      return say({ text: faultText(reply, text), tone: 'bad' });
    }
    // Another page reads just now; what it finds shows up here by itself.
    if ('alreadyRunning' in reply)
      return say({ text: 'فيه قراءة شغالة دلوقتي، والنتيجة هتظهر هنا.', tone: 'ready' });
    const { activities, taxRin } = reply;
    // Counted from the reply through portalRows, so the number in the messages is that of rows and
    // covers requests as well as codes.
    const count = portalRows(reply).length;
    // The portal's activities are taken over only while none are chosen, so a later read doesn't
    // overwrite a choice.
    if (activities.length && !state.activities.length) state.chooseActivities(activities);
    // The backup is a side matter: where the page has no backup neighbour nothing is called, and
    // the result isn't awaited before the success message.
    quietly(() =>
      pageNeighbours.backup?.autoBackup(`سحب أكواد الأصناف من البوابة (${counted(count, CODES)})`, 'action'),
    );
    // Assigned without a paint of its own because say follows at once. With no rows the tab stays,
    // as the list would be empty.
    if (thenShowThem && count) state.subtab = 'status';
    say({
      text: `تم سحب ${counted(count, CODES)} وحالة الطلبات من البوابة بنجاح ✓ (الرقم الضريبي ${taxRin})`,
      tone: 'ok',
    });
  };

  const press = keepingFocus(read);

  return {
    /** One of the buttons that start a read; all of them wait for the one under way. */
    button: (id: string, text: string): TemplateResult =>
      html`<button type="button" id=${id} ?disabled=${reading} @click=${() => press(false)}>
        ${icon('refresh')}${text}
      </button>`,

    card(rows: readonly PortalRow[]): TemplateResult {
      const { taxRin } = state.portal;
      // A tax number without any rows is enough: the account was read and simply has no codes yet.
      // The "first step" pill then hides, the figures appear and the main button loses its
      // emphasis.
      const isKnown = taxRin !== '' || rows.length > 0;
      return html`<section class="card codes-start" aria-labelledby="cx-portal-title">
        <div class="codes-start-text">
          <span class="pill" data-tone="ready" ?hidden=${isKnown}>الخطوة الأولى</span>
          <h3 id="cx-portal-title">اسحب أكوادك وأنشطتك المسجلة على بوابة الفاتورة الإلكترونية أولاً</h3>
          <p id="cx-portal-line">${lineOf(rows.length, taxRin)}</p>
          ${isKnown ? html`<ul id="cx-portal-stats" class="codes-stats">${statsOf(state, rows)}</ul>` : nothing}
          ${noteLine({ id: 'cx-portal-read-msg', ...message })}
        </div>
        <div class="row">
          <button
            type="button"
            id="cx-portal-codes-sync-top"
            class=${isKnown ? nothing : 'primary'}
            ?disabled=${reading}
            @click=${() => press(true)}
          >
            ${reading ? 'جاري سحب أكوادك من البوابة…' : 'سحب أكوادي وأنشطتي من البوابة أولاً'}
          </button>
          <button
            type="button"
            id="cx-portal-codes-view-btn"
            class="quiet"
            ?hidden=${rows.length === 0}
            @click=${() => state.show('status')}
          >عرض أكوادي المسحوبة (${rows.length}) ←</button>
        </div>
      </section>`;
    },
  };
}

/**
 * The order matters: rows win over the tax number, and the invitation to a first read is left for
 * when there is neither.
 */
function lineOf(count: number, taxRin: string): string {
  if (count)
    return `أكوادك المسجلة على البوابة: ${count} — تقدر تعرضها كلها أو تضيف أكواد جديدة بدون أي تكرار.`;
  if (taxRin)
    return `تمت قراءة حسابك على البوابة (الرقم الضريبي ${taxRin}) ولم تُسجّل أصناف بعد — اختر نشاطك تحت لإضافتها بضغطة واحدة.`;
  return 'عشان متكررش أكواد موجودة عندك بالفعل — بضغطة واحدة بنسحب كل أكوادك المعتمدة وطلباتك قيد المراجعة وأنشطتك الرسمية من البوابة.';
}

function statsOf({ portal }: CodesState, rows: readonly PortalRow[]): TemplateResult[] {
  const count = (kind: PortalRow['kind']) => rows.filter((row) => row.kind === kind).length;
  const [pending, rejected] = [count('pending'), count('rejected')];
  // Empty text and zero drop out in the filter below, but the approved line is a full string even
  // at 0. With 0 approved, 0 pending and 2 rejected, the list has "approved: 0" and "rejected: 2"
  // and no line for pending.
  return [
    portal.taxRin && `الرقم الضريبي: ${portal.taxRin}`,
    portal.activities.length && `الأنشطة: ${portal.activities.join('، ')}`,
    `معتمد ✓: ${count('approved')}`,
    pending && `قيد المراجعة ⏳: ${pending}`,
    rejected && `مرفوض ✕: ${rejected}`,
  ]
    .filter(Boolean)
    .map((text) => html`<li>${text}</li>`);
}
