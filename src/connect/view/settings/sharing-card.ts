/*
 * Draws the card for the company's key and handles its requests: recovery code, device code and
 * invite link. Each action reads `form`, sends one message, stores the outcome in a variable of
 * the closure and paints; the templates then read those variables. Followed records decide which
 * of two layouts appears: the full card, or the ways out while the key is in trouble. The restore
 * and accept forms serve both layouts, and the handover stands below either.
 */
import { isCardKey } from '../../../backup/envelope/keys';
import { KEY_TROUBLE_KEYS, type KeyTrouble, keyTrouble } from '../../../localfirst/company-key/key-trouble';
import { pageNeighbours } from '../../../navigation/view/page-neighbours';
import { faultText } from '../../../shared/not-on-phone';
import type { Tone } from '../../../shared/tone';
import { follow } from '../../../shared/view/follow';
import { icon } from '../../../shared/view/icon';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { send } from '../../../shared/view/send';
import { errorText } from '../../error-texts';
import { formControls, sending } from '../form-controls';
import { copyField } from '../message-line';
import { createHandover } from './handover';
import { joinCompany } from './join-company';

/**
 * A sentence for a status line; null in its place hides the line.
 */
interface Told {
  text: string;
  tone: Tone;
}

/**
 * Errors of a restore that have a text of their own here; the rest go to `faultText`.
 */
const RESTORE_FAULTS: Readonly<Record<string, string>> = {
  INVALID_CODE: 'الرمز مش مظبوط. راجعه حرف حرف.',
  RECOVERY_NOT_FOUND: 'مفيش مفتاح محفوظ بالرمز ده لشركتك. استخدم رابط دعوة من جهازك التاني.',
};

/** How the company's key reaches another device, and comes back after a loss. */
export function createSharingCard(paint: () => void): () => TemplateResult {
  // One object for the three typed values. The controls write into it in place, so it is changed
  // but never replaced.
  const form = { recoveryCode: '', deviceCode: '', invite: '' };
  // A dash until a code is made, then the code itself or the sentence that tells why there is
  // none.
  let recovery = '—';
  let inviteUrl = '';
  // Three outcomes are kept apart because each is shown beside its own form, and a new one in one
  // place leaves the others standing.
  let status: Told | null = null;
  let restored: Told | null = null;
  let invited: Told | null = null;
  // The invite line is part of `acceptForm`, so what is told here can be seen in both layouts.
  const tellInvited = (text: string, tone: Tone) => {
    invited = { text, tone };
    paint();
  };
  const tell = (text: string, tone: Tone) => {
    status = { text, tone };
    paint();
  };
  // The handover reports through `tell` and relies on it to repaint.
  const handover = createHandover(paint, tell);

  async function createRecovery(): Promise<void> {
    const answer = await send('local-recovery-create');
    // An answer that is ok but brings no code counts as a failure too.
    recovery =
      answer?.ok && answer.recovery_code
        ? answer.recovery_code
        : faultText(answer, 'تعذّر إنشاء رمز الاسترداد');
    paint();
  }
  async function restoreKey(): Promise<void> {
    // The key of an emergency card opens backups, not the company's key, yet it may be typed into
    // this field. It is handed to the backup page and nothing is sent from here. The field is
    // emptied after the handing on, since the value is read from the form.
    if (isCardKey(form.recoveryCode)) {
      pageNeighbours.backup?.openWithKey(form.recoveryCode);
      form.recoveryCode = '';
      return paint();
    }
    const answer = await send('local-recovery-restore', { code: form.recoveryCode });
    // The texts are tried in order: the table first, then `faultText`. With no answer at all there
    // is no error name to look up, so `faultText` is used. The typed code stays in the field
    // either way.
    restored = answer?.ok
      ? { text: 'رجع مفتاح الشركة على الجهاز ده ✓', tone: 'ok' }
      : {
          text:
            RESTORE_FAULTS[answer?.error ?? ''] ??
            faultText(answer, 'مقدرناش نسترد المفتاح دلوقتي. جرّب تاني.'),
          tone: 'bad',
        };
    paint();
  }
  async function confirmDevice(): Promise<void> {
    const code = form.deviceCode.trim();
    // Exactly six digits from 0 to 9 after trimming: ' 123456 ' passes, while 12345 is refused
    // without a request.
    if (!/^\d{6}$/.test(code)) return tell('اكتب الكود المكوّن من 6 أرقام بالظبط.', 'bad');
    const answer = await send('local-device-confirm', { code });
    // Shows the code from the answer, or the typed one if the answer has none.
    if (answer?.ok) tell(`تم تأكيد الجهاز بالكود ✓ (${answer.sas || code})`, 'ok');
    else tell(faultText(answer, 'تعذّر تأكيد الجهاز. ضيفه برابط الدعوة اللي تحت.'), 'bad');
  }
  async function createInvite(): Promise<void> {
    const answer = await send('local-invite-create');
    // A failure leaves an earlier link in its field. An absent answer has no error to translate,
    // so SERVER_UNREACHABLE takes its place.
    if (!answer?.ok) return tellInvited(errorText(answer ?? { error: 'SERVER_UNREACHABLE' }), 'bad');
    inviteUrl = answer.url;
    paint();
  }
  async function acceptInvite(): Promise<void> {
    const url = form.invite.trim();
    // A link that lost the part from '#k=' on, for instance when half of it was copied, is refused
    // here without a request.
    if (!url.includes('#k=')) return tellInvited(errorText({ error: 'INVITE_INVALID' }), 'bad');
    const answer = await send('local-invite-accept', { url });
    if (answer?.ok) tellInvited('اتقبلت الدعوة وتم فك تشفير مفتاح الشركة محلياً ✓', 'ok');
    else tellInvited(`تعذّر قبول الدعوة: ${errorText(answer ?? { error: 'SERVER_UNREACHABLE' })}`, 'bad');
  }

  // Null means that the key is in order and the full card is drawn.
  let trouble: KeyTrouble | null = null;
  // Keeps the layout in step with the records: when the trouble ends, the next paint brings the
  // full card without a reload.
  follow(KEY_TROUBLE_KEYS, (records) => {
    trouble = keyTrouble(records);
    paint();
  });

  // No `touched` is given, so typing changes `form` and paints nothing; an old status stays until
  // the next action.
  const { text } = formControls(() => form, paint);
  // Pressing Enter in the field submits as the button does. The status line sits outside the form
  // but belongs to it, so both go along wherever this is placed.
  const restoreForm = () => html`<form class="settings-line" @submit=${sending(restoreKey)}>
      ${text('recoveryCode', 'cx-recovery-input', 'عندك رمز استرداد؟', { placeholder: 'QVN-XXXX-XXXX-XXXX-XXXX' })}
      <button id="cx-recovery-restore">استرداد المفتاح</button>
    </form>
    <p id="cx-recovery-status" class="settings-told" role="status" data-tone=${restored?.tone ?? nothing} ?hidden=${!restored}>
      ${restored?.text}
    </p>`;
  // Placed once in either layout; as the layouts exclude each other, its ids stay unique in the
  // page.
  const acceptForm = () => html`<form class="settings-line" @submit=${sending(acceptInvite)}>
      ${text('invite', 'cx-invite-accept-input', 'عندك دعوة؟', { placeholder: 'الصق رابط الدعوة هنا' })}
      <button id="cx-invite-accept">قبول الدعوة</button>
    </form>
    <p id="cx-invite-status" class="settings-told" role="status" data-tone=${invited?.tone ?? nothing} ?hidden=${!invited}>
      ${invited?.text}
    </p>`;

  // The layout for a device whose key is in order. The copy button works only while the text
  // begins with QVN-, so neither the dash nor a fault sentence can be copied as a code. The invite
  // link is read-only and selects itself on focus, ready to be copied by hand.
  const sharing =
    () => html`<section id="cx-recovery-wrap" class="settings-part" aria-labelledby="cx-recovery-part">
        <h4 id="cx-recovery-part">رمز الاسترداد</h4>
        <p>بيرجّع مفتاح الشركة على جهاز جديد. مش بيفتح النسخ الاحتياطية، دي ليها بطاقة الطوارئ.</p>
        <div class="row">
          <code id="cx-recovery-code" class="settings-code" dir="ltr" role="status">${recovery}</code>
          <button
            type="button"
            id="cx-recovery-copy"
            class="quiet only-icon"
            aria-label="نسخ رمز الاسترداد"
            ?disabled=${!recovery.startsWith('QVN-')}
            @click=${() => copyField(recovery)}
          >${icon('copy')}</button>
          <button type="button" id="cx-recovery-gen" @click=${createRecovery}>إنشاء رمز استرداد جديد</button>
        </div>
        ${restoreForm()}
      </section>
      <section id="cx-dev-waiting" class="settings-part" aria-labelledby="cx-device-part">
        <h4 id="cx-device-part">تأكيد جهاز جديد بالكود</h4>
        <p>الإصدار ده لسه مش بيعرض كود على الجهاز الجديد. ضيف جهازك التاني برابط الدعوة اللي تحت.</p>
        <form class="settings-line" @submit=${sending(confirmDevice)}>
          ${text('deviceCode', 'cx-dev-code', 'الكود', { placeholder: '123456', maxLength: 6 })}
          <button id="cx-dev-confirm-btn">تأكيد الجهاز</button>
        </form>
        <p id="cx-dev-status" class="settings-told" role="status" data-tone=${status?.tone ?? nothing} ?hidden=${!status}>
          ${status?.text}
        </p>
      </section>
      <section class="settings-part" aria-labelledby="cx-invite-part">
        <h4 id="cx-invite-part">دعوة جهاز أو محاسب لفريقك</h4>
        <div class="settings-line">
          <div class="field">
            <label for="cx-invite-url">رابط الدعوة</label>
            <input
              id="cx-invite-url"
              dir="ltr"
              readonly
              placeholder="رابط الدعوة سيظهر هنا تلقائياً…"
              .value=${inviteUrl}
              @focus=${(event: Event) => (event.target as HTMLInputElement).select()}
            />
          </div>
          <button type="button" id="cx-invite-create" @click=${createInvite}>إنشاء رابط دعوة مشفّر</button>
        </div>
        ${acceptForm()}
      </section>`;

  // A device in trouble is offered the two ways to get the key back, but not the making of codes
  // or invites. It gets `tellInvited`, whose line comes with the accept form.
  return () => html`<section id="cx-sync-card" class="card" aria-labelledby="cx-sync-title">
    <header class="card-head">
      <div class="card-title">
        <h3 id="cx-sync-title">
          مزامنة الأجهزة واسترداد المفتاح<span class="pill" data-tone="ok">${icon('lock')}تشفير محلي</span>
        </h3>
      </div>
    </header>
    <div class="card-body settings-body">
      ${trouble ? joinCompany(trouble, html`${acceptForm()} ${restoreForm()}`, tellInvited) : sharing()}
      ${handover()}
    </div>
  </section>`;
}
