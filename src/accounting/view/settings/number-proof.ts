import { KEY_PORTAL_RIN_VERIFIED } from '../../../company/records';
import { outsideLink } from '../../../navigation/view/links';
import { NOT_ON_PHONE, ON_COMPUTER } from '../../../shared/not-on-phone';
import { TAX_PORTAL } from '../../../shared/settings';
import { cardHead } from '../../../shared/view/card';
import { ltr } from '../../../shared/view/ltr';
import { html, type TemplateResult } from '../../../shared/view/render';
import { send } from '../../../shared/view/send';
import { NO_NUMBER } from '../../companies';
import type { Work } from '../work';
import { openCompanyOfLogin, workspace } from '../workspace';

/** Reads the company's tax number from the logged-in tax portal, which needs no token. */
export function numberProof(work: Work): () => TemplateResult {
  const { rin } = work.books.company;
  let state: 'resting' | 'asking' | 'failed' | 'on computer' = 'resting';
  const become = (next: typeof state) => {
    state = next;
    work.repaint();
  };
  async function prove(): Promise<void> {
    become('asking');
    const answer = await send('portal-verify-rin');
    if (!answer?.ok) return become(answer?.error === NOT_ON_PHONE.error ? 'on computer' : 'failed');
    become('resting');
    await openCompanyOfLogin(answer.taxRin, rin);
  }

  /** The last proof may be another company's. */
  const isProven = () => workspace.common[KEY_PORTAL_RIN_VERIFIED]?.rin === rin;

  function status(): unknown {
    if (state === 'on computer') return ON_COMPUTER;
    if (state === 'failed')
      return html`تعذر القراءة — افتح بوابة الفاتورة الإلكترونية وسجّل الدخول أولاً ثم أعد المحاولة. ${outsideLink(TAX_PORTAL.origin, 'فتح البوابة ←')}`;
    if (isProven()) return html`✓ تم إثبات الرقم الضريبي من البوابة: ${ltr(rin)} (يعمل بدون فلاشة)`;
    return rin && rin !== NO_NUMBER
      ? html`الرقم الضريبي النشط: ${ltr(rin)}`
      : 'لم يتم تأكيد الرقم الضريبي بعد — اضغط لتأكيده من جلسة البوابة.';
  }
  const toneOf = () => {
    if (state === 'failed') return 'bad';
    return isProven() ? 'ok' : 'muted';
  };

  return () => html`<section class="card">
    ${cardHead({
      title: 'العمل المحاسبي والتصدير بدون فلاشة توقيع',
      note: 'مخصّص للمحاسبين أو أجهزة ويندوز ولينكس: أثبت الرقم الضريبي مباشرة من جلسة البوابة لاستخدام المحاسبة وشيتي ساب بدون توصيل الفلاشة.',
    })}
    <div class="card-body acc-proof">
      <p id="acc-portal-rin-status" class="acc-said" role="status" data-tone=${toneOf()}>${status()}</p>
      <button type="button" id="acc-verify-portal-rin-btn" ?disabled=${state === 'asking'} @click=${prove}>${
        state === 'asking' ? 'جاري التحقق من جلسة البوابة…' : 'تأكيد الرقم الضريبي من البوابة الآن'
      }</button>
    </div>
  </section>`;
}
