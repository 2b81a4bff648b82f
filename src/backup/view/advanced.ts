/*
 * Builds the two folded sections of the backup page: a fixed text on automatic saving, and the
 * controls for keys, restoring and saving. Data comes in one way, as a BackupState that the
 * templates only read. What the owner does goes out through BackupControl or the KeyFields
 * callbacks, and nothing is stored here between renders. The text typed into the key fields stays
 * in the inputs, since no template binds their value.
 */
import { field } from '../../shared/view/field';
import { icon } from '../../shared/view/icon';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { CARD_BUTTON } from '../card';
import { formatArTime } from '../format-time';
import { invoicesIn, kilobytes } from '../timeline-entries';
import type { BackupControl, BackupState } from './control';
import { isolatedDigits } from './isolated-digits';

/**
 * Caps only the device list. With 25 snapshots in the state, the first 10 get a row and the other
 * 15 are left out without a notice.
 */
const LISTED = 10;
/**
 * Set left to right on its own, so that the dot and the brackets keep their places inside the
 * Arabic sentences that it is put into.
 */
const FILE = html`<bdi dir="ltr">(.qvnbackup)</bdi>`;

/** What is read once, or needed rarely: it stands folded. */
export function folds(state: BackupState, control: BackupControl, fields: KeyFields): TemplateResult {
  // A closed fold still has its contents in the document, so its fields keep their text and can be
  // found by id while folded.
  return html`<section class="card place-folds">
    <details>
      <summary>قواعد الحفظ التلقائي</summary>
      <div class="place-fold">
        <p>النسخ بيشتغل لوحده طول ما صفحة كورفالين مفتوحة: نسخة مشفّرة بعد كل مجموعة عمليات، وكل ساعة، وكل يوم، على جهازك وعلى السيرفر. وقبل أي استرجاع وبعده بتتاخد نسخة، فمفيش حاجة بتضيع.</p>
        <ul class="place-ticks">
          <li>✓ حفظ تلقائي بعد كل مجموعة عمليات</li>
          <li>✓ حفظ تلقائي بالساعة وباليوم</li>
          <li>✓ نسخة احتياطية تلقائية قبل وبعد أي استرجاع</li>
          <li>✓ ضغط تلقائي وتشفير كامل للنسخ المحلية والسحابية</li>
        </ul>
      </div>
    </details>
    <details id="bk-advanced-details">
      <summary><span>إعدادات الأمان المتقدمة، بطاقة الطوارئ، وتصدير/استرجاع ملف ${FILE}</span></summary>
      <div class="place-fold bk-advanced">
        ${keys(state, fields)} ${lists(state, control)} ${saving(state, control, fields)}
      </div>
    </details>
  </section>`;
}

/** The fields that decide how snapshots are encrypted. */
export interface KeyFields {
  /** After each change of one of them. */
  changed(): void;
  /**
   * Its button is disabled during a save. While the state is awaited, this button and the one for
   * the kit are both left out, and the key field shows the pattern of a key instead of saying that
   * one is made automatically.
   */
  newKey(): void;
  downloadKit(): void;
}

function keys(
  { cardKey, hasPassphrase, isSaving, awaited }: BackupState,
  { changed, newKey, downloadKit }: KeyFields,
): TemplateResult {
  // Both handlers sit on the wrapper because change and keydown bubble up from the two inputs. The
  // note on the card shows just the first 8 characters of its key, which in the pattern of the
  // placeholder is "QVN-XXXX".
  return html`<div @change=${changed} @keydown=${pressRestore}>
    <h3>بطاقة الطوارئ، وكلمة سر إضافية (اختيارية)</h3>
    <p class="note">بطاقة الطوارئ بتفتح نسخك على أي كمبيوتر جديد. خلّيها في مكان بره الجهاز ده.</p>
    ${field({
      id: 'bk-recovery-key',
      label: 'مفتاح الطوارئ (على بطاقة الطوارئ)',
      control: html`<input
        id="bk-recovery-key"
        dir="ltr"
        class="mono"
        placeholder=${awaited ? 'QVN-XXXX-XXXX-XXXX-XXXX-XXXX-XXXX-XX' : 'يتم توليده تلقائياً'}
        autocomplete="off"
        spellcheck="false"
      />`,
    })}
    ${
      cardKey && !awaited
        ? html`<p class="note" id="bk-card">النسخ الجديدة من الجهاز ده بتتفتح ببطاقة الطوارئ اللي مفتاحها بيبدأ بـ <code dir="ltr">${cardKey.slice(0, 8)}</code>${hasPassphrase ? '، ومعاها كلمة السر الإضافية' : ''}.</p>`
        : nothing
    }
    ${
      awaited
        ? nothing
        : html`<div class="row">
            <button type="button" id="bk-download-kit" @click=${downloadKit}>${CARD_BUTTON}</button>
            <button type="button" id="bk-gen-key" class="quiet" ?disabled=${isSaving} @click=${newKey}>توليد مفتاح جديد</button>
          </div>`
    }
    ${field({
      id: 'bk-passphrase',
      label: 'كلمة سر إضافية (اختيارية — لو تركتها فارغة يستخدم المفتاح التلقائي الآمن)',
      control: html`<input
        type="password"
        id="bk-passphrase"
        autocomplete="new-password"
        placeholder="اختياري — 10 حروف على الأقل لتقفيل النسخة بكلمة سر إضافية"
      />`,
    })}
  </div>`;
}

/** Enter presses the button that the fields are for. Only once a field was left does its text count. */
function pressRestore(event: KeyboardEvent): void {
  const button = document.getElementById('bk-restore');
  // Without a restore button on the page, Enter keeps its usual effect. The check for an input
  // also leaves Enter alone on the two buttons inside the same wrapper, which would otherwise
  // start a restore instead of their own action.
  if (!button || event.key !== 'Enter' || !(event.target instanceof HTMLInputElement)) return;
  event.preventDefault();
  // The order matters: moving the focus takes it from the field, whose change event then runs
  // before the click. Clicking first would restore with the text from before the edit.
  button.focus();
  button.click();
}

function lists(state: BackupState, control: BackupControl): TemplateResult {
  const take = ({ target }: Event) => {
    const input = target as HTMLInputElement;
    // Choosing nothing leaves the list empty, so no restore starts. The file is taken out before
    // the input is cleared, and the restore isn't waited for.
    const [file] = input.files ?? [];
    if (file) void control.restoreFile(file);
    // The same file can be chosen again.
    input.value = '';
  };
  return html`<div>
    <h3>استرجاع من ملف أو من السيرفر</h3>
    <label class="button bk-file">
      ${icon('upload')}<span>استرجاع من ملف ${FILE}</span>
      <input type="file" id="bk-file-import" class="sr-only" accept=".qvnbackup,.json" ?disabled=${state.isRestoring} @change=${take} />
    </label>
    <h4>النسخ السحابية على السيرفر</h4>
    <ul id="bk-cloud-list" class="bk-raw">${cloudRows(state, control)}</ul>
    <h4>النسخ المحفوظة على هذا الجهاز</h4>
    <ul id="bk-local-list" class="bk-raw">${localRows(state, control)}</ul>
  </div>`;
}

function cloudRows({ cloud, cloudProblem, isRestoring }: BackupState, control: BackupControl) {
  // Null with an empty list means that the server's answer is still open. Null with rows already
  // there goes on to show them.
  if (cloudProblem === null && !cloud.length) return none('جاري الفحص…');
  // A problem takes the place of the whole list, even where rows from before are at hand.
  if (cloudProblem) return none(cloudProblem);
  if (!cloud.length)
    return none('لا توجد نسخ سحابية بعد — ستُرفع تلقائياً عند أول عملية أو بضغطة «حفظ نسخة الآن».');
  return cloud.map(({ snapshot_id, created_at, counts = {}, byte_size, envelope_sha256 }) =>
    rawRow({
      title: `${counts.reason || 'نسخة سحابية'} · ${formatArTime(created_at)}`,
      about: html`${invoicesIn(counts)} · حجم: <bdi dir="ltr">${kilobytes(byte_size)}</bdi>`,
      hash: envelope_sha256,
      button: 'استرجاع من السيرفر',
      isPrimary: true,
      isRestoring,
      // One snapshot can stand in both lists under the same id, so the origin goes along to tell
      // which of them the owner pressed.
      restore: () => control.restoreListed(snapshot_id, 'server'),
    }),
  );
}

function localRows({ local, isRestoring }: BackupState, control: BackupControl) {
  if (!local?.length) return none('لا توجد نسخ على هذا الجهاز بعد.');
  // Takes the rows in the order of the state and doesn't sort, so the newest come first only if
  // the state has them so.
  return local.slice(0, LISTED).map(({ snapshotId, createdAt, reason, counts, envelopeSha256 }) =>
    rawRow({
      title: `${reason || 'نسخة مشفرة'} · ${formatArTime(createdAt)}`,
      about: html`${invoicesIn(counts ?? {})} · مصروفات: ${counts?.expenses ?? 0}`,
      hash: envelopeSha256,
      button: 'استرجاع',
      isRestoring,
      restore: () => control.restoreListed(snapshotId, 'device'),
    }),
  );
}

interface RawRow {
  title: string;
  about: TemplateResult;
  /**
   * May be left out: the row then shows the ellipsis alone. Otherwise it shows the first 12
   * characters, enough to compare by eye but not the full hash.
   */
  hash?: string;
  button: string;
  isPrimary?: boolean;
  isRestoring: boolean;
  restore(): unknown;
}

function rawRow({
  title,
  about,
  hash = '',
  button,
  isPrimary,
  isRestoring,
  restore,
}: RawRow): TemplateResult {
  // The buttons of a list all read the same, so the label adds the title to tell them apart for a
  // screen reader.
  return html`<li>
    <span>
      <strong>${isolatedDigits(title)}</strong>
      <small>${about} · <bdi dir="ltr">SHA256: ${hash.slice(0, 12)}…</bdi></small>
    </span>
    <button
      type="button"
      class=${isPrimary ? 'small primary' : 'small'}
      aria-label=${`${button}: ${title}`}
      ?disabled=${isRestoring}
      @click=${restore}
    >${button}</button>
  </li>`;
}

/**
 * A list item, because it stands as the only child of the lists' ul elements.
 */
const none = (text: string) => html`<li class="place-none">${text}</li>`;

function saving(
  { isOn, isSaving }: BackupState,
  control: BackupControl,
  { changed }: KeyFields,
): TemplateResult {
  const turn = ({ target }: Event) => control.switchAutomatic((target as HTMLInputElement).checked);
  // The first box is ticked by a plain attribute, so it starts ticked and later renders leave the
  // owner's choice alone. The switch is bound to isOn and follows the state. Exporting a file
  // stays possible during a save, unlike the other two buttons.
  return html`<div class="bk-saving">
    <div>
      <label class="tick">
        <input type="checkbox" id="bk-include-cred" checked @change=${changed} />
        <span>تضمين بيانات الدخول التلقائي للبوابة داخل النسخة المشفرة</span>
      </label>
      <label class="tick">
        <input type="checkbox" role="switch" id="bk-auto-sync" .checked=${isOn} @change=${turn} />
        <span>تفعيل الحفظ التلقائي المستمر (بالعمليات + كل ساعة + يومياً + سحابياً)</span>
      </label>
    </div>
    <div class="row">
      <button type="button" id="bk-cloud-push" class="primary" ?disabled=${isSaving} @click=${() => control.save('cloud')}>
        ${icon('cloud')}رفع نسخة مشفرة للسيرفر
      </button>
      <button type="button" id="bk-local-save" ?disabled=${isSaving} @click=${() => control.save('local')}>حفظ نسخة على الجهاز</button>
      <button type="button" id="bk-file-export" @click=${() => control.exportFile()}><span>تحميل ملف ${FILE}</span></button>
    </div>
  </div>`;
}
