import { counted, INVOICES } from '../../shared/arabic-count';
import { icon } from '../../shared/view/icon';
import { ltr } from '../../shared/view/ltr';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import type { RtAuditEntry } from '../records';
import type { RemoteControl, RemoteState } from './control';

const LINES = 12;

/** What is read once: how the token stays safe, and what was done with it. */
export function folds(state: RemoteState, control: RemoteControl): TemplateResult {
  const log = state.status?.auditLog.slice(0, LINES) ?? [];
  return html`<section class="card place-folds">
    <details>
      <summary>إزاي الفلاشة بتفضل في أمان؟</summary>
      <div class="place-fold">
        <p>اسمح لمحاسبك أو جهازك التاني (ويندوز · أوبونتو · ماك · إكستنشن كروم) بالتوقيع بالفلاشة المركّبة في جهازك عبر قناة مشفّرة طرف-لطرف (${ltr('ECDH P-256 + ECDSA + AES-256-GCM')}) باتجاه خروج فقط (${ltr('HTTPS 443')}) — بدون ${ltr('SSH')}، بدون فتح بورتات، بدون كشف ${ltr('IP')} أو ملفات، والمفتاح لا يغادر الفلاشة، والرقم السري لا يغادر جهازها (يُوقَّع فقط ${ltr('32-byte SHA-256 Digest')}).</p>
        <p>بعد الإقران قارن البصمتين بالتليفون: بصمة الجهاز التاني في قايمة الأجهزة لازم تطابق البصمة اللي ظاهرة عنده هنا.</p>
        <div class="row">
          <span class="pill" data-tone="ok"><span>بصمة مفاتيح جهازك: <bdi dir="ltr" id="rt-my-fingerprint" class="mono">${state.status?.fingerprint || '—'}</bdi></span></span>
          <button
            type="button"
            id="rt-run-sandbox-btn"
            ?disabled=${state.busy.has('sandbox')}
            @click=${() => control.testSandbox()}
          >${icon('shield')}اختبر التشفير والتوقيع عن بُعد الآن</button>
        </div>
        <div id="rt-sandbox-output" role="status" ?hidden=${!state.sandbox}>${sandbox(state.sandbox)}</div>
      </div>
    </details>
    <details>
      <summary>سجل التدقيق التشفيري لعمليات التوقيع عن بُعد</summary>
      <div class="place-fold">
        ${
          log.length
            ? html`<dl id="rt-audit-list">${log.map(entry)}</dl>`
            : html`<p class="place-none">سجل عمليات التوقيع عن بُعد فارغ حالياً. اضغط «اختبر التشفير والتوقيع عن بُعد الآن» لتجربة دورة تشفير حية كاملة.</p>`
        }
      </div>
    </details>
  </section>`;
}

const signing = (count: number) => `توقيع ${counted(count, INVOICES)}`;

const ACTIONS: Record<RtAuditEntry['action'], (count: number) => string> = {
  pair_code_created: () => 'إنشاء كود إقران',
  paired_with_host: () => 'اقتران',
  device_revoked: () => 'إلغاء جهاز',
  remote_batch_signed: signing,
  approved_and_signed_locally: signing,
  rejected_remote_request: () => 'رفض',
  e2ee_loopback_verified: () => 'اختبار',
};

function entry({ action, count, peer, at }: RtAuditEntry): TemplateResult {
  return html`<div>
    <dt>${ACTIONS[action](count)} · <bdi>${peer}</bdi></dt>
    <dd class="mono">${ltr(at.slice(0, 19).replace('T', ' '))}</dd>
  </div>`;
}

function sandbox(result: RemoteState['sandbox']): unknown {
  if (!result) return nothing;
  if (result === 'running')
    return html`جاري توليد مفاتيح ${ltr('ECDH P-256 + ECDSA')} وتشفير بصمة ${ltr('SHA-256')} والتحقق ضد التلاعب…`;
  if ('failed' in result) return html`فشل الاختبار: ${ltr(result.failed)}`;
  const { durationMs, digestHex, hostFingerprint, clientFingerprint, cipherBytes } = result;
  return html`<p><strong>✓ نجح اختبار التشفير والتوقيع عن بُعد (${ltr('Zero-Exposure E2EE')}) في ${durationMs} مللي ثانية!</strong></p>
    <p class="mono rt-digest">${ltr(`SHA-256 Digest (32 Bytes Only): ${digestHex}`)}</p>
    <p>بصمة المضيف: <bdi dir="ltr" class="mono">${hostFingerprint}</bdi> · بصمة الجهاز البعيد: <bdi dir="ltr" class="mono">${clientFingerprint}</bdi></p>
    <p>✓ حجم المظروف المشفر: ${cipherBytes} بايت · ✓ كشف التلاعب ببت واحد (${ltr('AES-GCM + ECDSA')}): محمي 100% · ✓ صفر كشف ${ltr('IP')} أو ${ltr('SSH')} أو ${ltr('PIN')}.</p>`;
}
