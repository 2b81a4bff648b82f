import { demoLink, privacyLink } from '../../../navigation/view/links';
import { type IconName, icon } from '../../../shared/view/icon';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';

const POINTS: readonly [IconName, string, string][] = [
  [
    'lock',
    'فواتيرك ومفاتيح الربط',
    'بيانات فواتيرك بتتحفظ على جهازك، ومفاتيح الربط مشفّرة عليه. نسختك الاحتياطية واللي أجهزتك بتتشاركه بيوصلوا السيرفر مشفّرين. لو حسابك بيستقبل فواتيره على السيرفر، الفواتير ومفاتيح ربطها بتتحفظ هناك.',
  ],
  ['usb', 'الفلاشة والرقم السري على جهازك', 'التوقيع بيتم بالفلاشة على جهازك، والرقم السري مبيطلعش منه.'],
  [
    'hidden',
    'تغويش تلقائي في صور الدعم',
    'لو صورت تبويب البوابة وإنت بتبعت طلب دعم، جدول الفواتير وبيانات العملاء بيتغوّشوا تلقائي قبل الإرسال.',
  ],
];

interface ConsentGate {
  /** The owner said no: the gate tells what that means. */
  declined: boolean;
  answer(agreed: boolean): void;
  reviewAgain(): void;
}

export function consentGate({ declined, answer, reviewAgain }: ConsentGate): TemplateResult {
  return html`<div class="card gate">
    <header>
      <h2>خصوصيتك وبياناتك قبل ما نبدأ</h2>
      <p class="lead">
        كورفالين شغّال من على جهازك. ده اللي بيتحفظ عليه، وده اللي بيوصل السيرفر:
      </p>
    </header>
    <ul class="points">
      ${POINTS.map(
        ([name, title, text]) => html`<li>
          <span class="point-icon">${icon(name)}</span>
          <div><h3>${title}</h3><p>${text}</p></div>
        </li>`,
      )}
    </ul>
    ${declined ? declinedBox(reviewAgain) : nothing}
    <div class="gate-actions">
      <button type="button" id="consent-agree" class="primary" @click=${() => answer(true)}>موافق وأكمّل</button>
      <button type="button" id="consent-decline" class="quiet" @click=${() => answer(false)}>مش موافق دلوقتي</button>
      ${demoLink(undefined, 'consent-demo')}
    </div>
    <footer>
      <p lang="en" dir="ltr">
        Quorvalen's use and transfer to any other app of information received from Google APIs will adhere to
        Google API Services User Data Policy, including the Limited Use requirements.
      </p>
      ${privacyLink()}
    </footer>
  </div>`;
}

function declinedBox(reviewAgain: () => void): TemplateResult {
  return html`<div id="consent-declined-box" class="declined" role="status" data-tone="wait">
    <p>
      من غير الموافقة مش هنقدر نربط حساب Google أو نشغّل التوقيع. تقدر تجرّب بعينة افتراضية من غير أي ربط.
    </p>
    <div class="row">
      <button type="button" id="consent-review-again" class="small" @click=${reviewAgain}>رجوع ومراجعة الشروط</button>
      ${demoLink()}
    </div>
  </div>`;
}
