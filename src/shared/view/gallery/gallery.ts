/*
 * Paints one page that shows the shared view parts with sample data, one section under another.
 * `sections` pairs each heading with a function that builds its content, and `paint` runs them all
 * and shows the result in the page's `main`. The one piece of state is `filter`: choosing a
 * segment sets it and paints again. Dialogs and status messages appear only when their buttons are
 * pressed. Loading the module is enough to start it, since it ends by calling `paint`.
 */
import '../styles.css';
import './gallery.css';
import { banner } from '../banner';
import { cardHead } from '../card';
import { closeDialog, dialog, openDialog } from '../dialog';
import { emptyState } from '../empty-state';
import { field } from '../field';
import { ICON_NAMES, icon } from '../icon';
import { menu } from '../menu';
import { dot, pill, type Tone } from '../pill';
import { html, show, type TemplateResult } from '../render';
import { segments } from '../segments';
import { announce } from '../status-line';

/** Every shared part in all its states, for whoever builds a view. */

const TONES: Record<Tone, string> = {
  muted: 'غير مفعّل',
  ready: 'جاهزة للتوقيع',
  wait: 'مستنية الفلاشة',
  bad: 'التوقيع متوقف',
  ok: 'مفعّل تلقائياً ✓',
};
/**
 * Long on purpose for the places where a name has to fit: an input, the note of a card head and a
 * table cell.
 */
const LONG_NAME = 'شركة الأهرام للمقاولات العامة والتوريدات والاستيراد والتصدير والوكالات التجارية';

/**
 * Key of the pressed segment. It stands outside `sections` because the functions there run again
 * at each paint; a variable inside one would fall back to 'all' at once. The counts and table rows
 * are fixed samples and do not depend on it.
 */
let filter = 'all';

/**
 * Functions, not finished templates, so that each paint reads the current `filter`. The key is
 * printed as the section's heading, and the sections stand on the page in the order written here.
 */
const sections: Record<string, () => TemplateResult> = {
  'pill, dot': () => html`<div class="row">
    ${Object.entries(TONES).map(([tone, text]) => pill(text, tone as Tone))}
    ${Object.keys(TONES).map((tone) => dot(tone as Tone))} ${dot('ready', true)}
  </div>`,

  // A button with an icon alone needs its `aria-label`, because `icon` hides its drawing from
  // screen readers; beside a text, as with 'plus', the icon needs none.
  button: () => html`<div class="row">
      <button type="button" class="primary">حفظ ومتابعة</button>
      <button type="button">${icon('plus')}فاتورة سريعة</button>
      <button type="button" class="quiet">اختيار كل الجديدة</button>
      <button type="button" class="danger">تأكيد الإلغاء</button>
      <button type="button" class="only-icon" aria-label="تحديث">${icon('refresh')}</button>
      <button type="button" class="small">اربط الكود</button>
      <a class="button" href="#link">رابط كزرار</a>
    </div>
    <div class="row">
      <button type="button" class="primary" disabled>حفظ ومتابعة</button>
      <button type="button" disabled>فاتورة سريعة</button>
      <button type="button" class="quiet" disabled>اختيار كل الجديدة</button>
    </div>`,

  // Each id is written twice, once for the label and once on the control, and both must agree or
  // the label points at nothing; the same goes for a note's id and `aria-describedby`. No PIN
  // rules run here: the wrong state of `g-pin` is set by hand, with a value of 3 characters
  // against the 4 to 16 its note asks for.
  field: () => html`<div class="gallery-columns">
    ${field({
      id: 'g-name',
      label: 'اسم العميل',
      control: html`<input id="g-name" value=${LONG_NAME} />`,
    })}
    ${field({
      id: 'g-mail',
      label: 'بريدك على البوابة',
      control: html`<input id="g-mail" type="email" dir="ltr" placeholder="name@example.com" aria-describedby="g-mail-note" />`,
      note: { id: 'g-mail-note', text: 'نفس البريد اللي بتدخل بيه البوابة.' },
    })}
    ${field({
      id: 'g-pin',
      label: 'الرقم السري للفلاشة',
      control: html`<input id="g-pin" type="password" dir="ltr" value="123" aria-invalid="true" aria-describedby="g-pin-note" />`,
      note: { id: 'g-pin-note', text: 'الرقم السري من 4 لـ 16 خانة.', tone: 'bad' },
    })}
    ${field({
      id: 'g-tax',
      label: 'الضريبة',
      control: html`<select id="g-tax"><option>ضريبة القيمة المضافة 14%</option><option>معفاة 0%</option></select>`,
    })}
    <label class="tick"><input type="checkbox" checked /><span>أوافق على حفظ البيانات مشفّرة على جهازي وفي نسختي الاحتياطية.</span></label>
    ${field({ id: 'g-off', label: 'غير متاح', control: html`<input id="g-off" value="1079" dir="ltr" disabled />` })}
  </div>`,

  // One banner for each tone. `TONES` is a `Record<Tone, string>`, so a new tone does not compile
  // until it has a text there, and then it turns up here and among the pills by itself.
  // `Object.entries` gives its keys as plain strings, hence the cast.
  banner: () =>
    html`${Object.entries(TONES).map(([tone, text]) =>
      banner({
        tone: tone as Tone,
        title: text,
        text: 'جملة واحدة بتقول اللي حصل واللي المفروض يتعمل.',
        actions: html`<button type="button" class="small">إخفاء</button>`,
      }),
    )}`,

  'banner in a band': () => html`<div class="band">
    ${banner({
      tone: 'bad',
      title: 'التوقيع متوقف: الرقم السري للفلاشة غلط',
      text: 'الرقم السري للفلاشة غلط · محاولات متبقية: 2. التوقيع متوقف لحد ما تتأكد منه وتعيد التفعيل.',
      actions: html`<button type="button" class="danger">فهمت، إعادة التفعيل</button>`,
    })}
    ${banner({ tone: 'wait', text: 'تعذر التحقق من الحساب — هنحاول تاني' })}
  </div>`,

  // The list is spelled out because `facts` has no room for the `card-body` class or for a
  // `data-tone` on a single value. The `bdi` keeps the stars of "***789" in front of the digits
  // within right-to-left text.
  card: () => html`<section class="card">
    ${cardHead({
      title: 'الفلاشة',
      state: pill('جاهزة للتوقيع', 'ready'),
      note: LONG_NAME,
      actions: html`<button type="button">${icon('refresh')}تعرّف على الفلاشة</button>`,
    })}
    <dl class="facts card-body">
      <div><dt>الرقم الضريبي</dt><dd><bdi dir="ltr">***789</bdi></dd></div>
      <div><dt>الشهادة صالحة حتى</dt><dd data-tone="bad">22 ديسمبر 2025</dd></div>
      <div><dt>محاولات الرقم السري المتبقية</dt><dd>3</dd></div>
      <div><dt>تطبيق التوقيع على الجهاز</dt><dd>متصل</dd></div>
    </dl>
  </section>`,

  'segments, table, menu': () => html`<section class="card">
    ${cardHead({
      title: 'فواتير بانتظار التوقيع',
      note: 'من نظامك، بتتحدّث كل 5 دقايق',
      actions: segments(
        'تصفية الفواتير',
        [
          { key: 'all', text: 'الكل', count: 42 },
          { key: 'waiting', text: 'بانتظار التوقيع', count: 18 },
          { key: 'failed', text: 'فشل', count: 0 },
        ],
        filter,
        (key) => {
          filter = key;
          paint();
        },
      ),
    })}
    <div class="table-scroll">
      <table>
        <thead>
          <tr><th>رقم الفاتورة</th><th>العميل</th><th>الإجمالي</th><th>الحالة</th><th><span class="sr-only">إجراءات</span></th></tr>
        </thead>
        <tbody>
          ${tableRow('INV-2026-0142', LONG_NAME, '184,320.50', pill('جديدة', 'muted'))}
          ${tableRow('INV-2026-0141', 'Cairo Fresh Markets', '-12,768.00', pill('مقبولة', 'ok'))}
        </tbody>
      </table>
    </div>
  </section>`,

  'empty state': () => html`<section class="card">
    ${emptyState({
      icon: 'invoice',
      title: 'مفيش فواتير جديدة دلوقتي',
      text: 'أي فاتورة جديدة من نظامك بتظهر هنا لوحدها وبييجي لك تنبيه.',
      actions: html`<button type="button" class="primary">فتح بوابة الفاتورة الإلكترونية</button>
        <button type="button">ربط الأنظمة أو رفع Excel</button>`,
    })}
  </section>`,

  // Fixed samples: 42 of 100 fills 42%, 80 of 100 fills 80% in the bad tone. Nothing visible names
  // the bars, so each carries an `aria-label`.
  progress: () => html`<progress max="100" value="42" aria-label="التقدم"></progress>
    <progress data-tone="bad" max="100" value="80" aria-label="التقدم"></progress>`,

  'dialog, drawer, status line': () => html`<div class="row">
      <button type="button" @click=${() => openDialog('g-dialog')}>نافذة</button>
      <button type="button" @click=${() => openDialog('g-drawer')}>لوحة جانبية</button>
      <button type="button" @click=${() => announce('اتنسخ.')}>رسالة</button>
      <button type="button" @click=${() => announce('مقدرناش ننسخ. انسخه بإيدك.', 'bad')}>رسالة خطأ</button>
    </div>
    ${dialog({
      id: 'g-dialog',
      title: 'تعديل الفاتورة',
      body: field({
        id: 'g-buyer',
        label: 'اسم العميل',
        control: html`<input id="g-buyer" value="مكتبة المعارف" autofocus />`,
      }),
      actions: html`<button type="button" @click=${() => closeDialog('g-dialog')}>إلغاء</button>
        <button type="button" class="primary" @click=${() => closeDialog('g-dialog')}>حفظ</button>`,
    })}
    ${dialog({
      id: 'g-drawer',
      title: 'إعدادات الفلاشة والدخول التلقائي',
      shape: 'drawer',
      body: html`<section class="card">${cardHead({ title: 'الفلاشة', state: pill('جاهزة للتوقيع', 'ready') })}</section>`,
    })}`,

  // Goes through `ICON_NAMES`, so a shape added to the icons shows here without a change.
  icon: () => html`<ul class="gallery-icons">
    ${ICON_NAMES.map((name) => html`<li>${icon(name)}<code dir="ltr">${name}</code></li>`)}
  </ul>`,
};

/**
 * The number must differ from row to row, as it makes the menu's id: 'INV-2026-0142' gives the
 * panel `g-menu-INV-2026-0142` and its button the same with `-open`. The menu looks its button up
 * by the panel's id, so a repeated number would place the panel at the first row's button.
 */
function tableRow(number: string, name: string, total: string, state: TemplateResult): TemplateResult {
  // The `title` gives the whole name on hover, however much of it the cell shows. The total comes
  // already formatted; its `bdi` keeps the minus of "-12,768.00" in front and EGP after the
  // number.
  return html`<tr>
    <td class="code"><bdi>${number}</bdi></td>
    <td class="name" title=${name}>${name}</td>
    <td class="amount"><bdi dir="ltr">${total} <small>EGP</small></bdi></td>
    <td>${state}</td>
    <td>
      ${menu({
        id: `g-menu-${number}`,
        label: `إجراءات الفاتورة ${number}`,
        trigger: icon('more'),
        triggerClass: 'quiet small only-icon',
        items: html`<button type="button">نسخ كجديدة</button><button type="button">واتساب</button>`,
      })}
    </td>
  </tr>`;
}

/**
 * Builds every section anew, whatever changed. On a page without a `main` it does nothing.
 */
function paint(): void {
  const main = document.querySelector('main');
  if (!main) return;
  show(
    main,
    html`${Object.entries(sections).map(
      ([name, content]) => html`<section><h2 dir="ltr">${name}</h2>${content()}</section>`,
    )}`,
  );
}

// Has to stay last: `sections` and `filter` cannot be read before their declarations have run. The
// `main` must be in the document by now, as nothing tries again later.
paint();
