/*
 * Paints the whole film once into the body as six stacked pictures and leaves all motion to the
 * style sheet. The helpers write a second into a CSS variable, and picture adds when the picture
 * comes, goes and when its chapter starts. Times inside a picture therefore count from its
 * chapter, those in PICTURES from the start of the film. showSecond, put on the global object,
 * then freezes every animation at one moment.
 */
import '../../../shared/view/styles.css';
import './storyboard.css';
import { render } from 'lit-html';
import { type IconName, icon } from '../../../shared/view/icon';
import { pill } from '../../../shared/view/pill';
import { html, type TemplateResult } from '../../../shared/view/render';
import { CHAPTERS, chapterStart, VIDEO_SECS } from '../../video';
import { certCard } from '../cert-card';

/**
 * The film of the welcome page, drawn with the product's own parts. Everything that moves is a CSS
 * animation that starts at its second, so that any moment can be shown by itself: `showSecond(42)`.
 */

/** Comes at this second of its chapter. */
const comes = (second: number, part: unknown) =>
  html`<div class="comes" style="--at: ${second}s">${part}</div>`;
/** Is pressed at this second. */
const pressed = (second: number, part: unknown) =>
  html`<span class="pressed" style="--at: ${second}s">${part}</span>`;
/** Shows one thing until this second and another from then on. */
const turns = (second: number, before: unknown, after: unknown) =>
  html`<span class="turns" style="--at: ${second}s"><span>${before}</span><span>${after}</span></span>`;

/**
 * Matched to CHAPTERS by position, so there must be an icon for each chapter, in the same order.
 */
const STEP_ICONS: readonly IconName[] = ['pin', 'device', 'usb', 'link'];
const tick = (text: string) => html`<span class="tick-line">${icon('check')}${text}</span>`;

const opening = html`<div class="title">
  <p class="film-brand"><span class="brand-mark">${icon('check')}</span>كورفالين</p>
  <h1>جهّز التوقيع في أربع خطوات</h1>
  <ol>${CHAPTERS.map(({ title }, index) => html`<li>${icon(STEP_ICONS[index]!)}${title}</li>`)}</ol>
</div>`;

/**
 * The seconds follow the pointer: the extensions button is pressed at 6, its menu comes at 7, the
 * pin is pressed at 10 and turns on at 10.6, and the icon reaches the bar at 11.5.
 */
const pinTheIcon = html`<div class="window">
  <div class="window-bar">
    <i></i><i></i><i></i><span class="address"></span>
    <span class="own-icon" style="--at: 11.5s"><span class="brand-mark">${icon('check')}</span></span>
    ${pressed(6, html`<span class="tool">${icon('extension')}</span>`)}
  </div>
  ${comes(
    7,
    html`<div class="window-menu">
      <strong>الإضافات</strong>
      <p><span class="brand-mark">${icon('check')}</span>كورفالين
        ${pressed(10, turns(10.6, html`<span class="tool">${icon('pin')}</span>`, html`<span class="tool on">${icon('pin')}</span>`))}</p>
    </div>`,
  )}
</div>`;

/**
 * The four systems come half a second apart, at 1, 1.5, 2 and 2.5. The download is pressed at 8,
 * its bar comes at 9.5 and starts to fill at 10, and the tick follows at 16.
 */
const installTheApp = html`<div class="card panel">
  <h2>تطبيق التوقيع لجهازك</h2>
  <p class="row">${['ويندوز', 'ماك', 'أوبونتو', 'أندرويد'].map((name, index) => comes(1 + index / 2, pill(name, 'muted')))}</p>
  ${comes(3, pressed(8, html`<span class="button primary">حمّل التطبيق</span>`))}
  ${comes(9.5, html`<div class="loading" style="--at: 10s"><span></span></div>`)}
  ${comes(16, tick('التطبيق متصل ومستعد.'))}
</div>`;

/**
 * Stands beside the chapter title and not in the panel. The token moves at 1.5, before the
 * certificate card comes at 4, so that the card reads as its result.
 */
const laptop = html`<div class="laptop"><span></span><i class="token" style="--at: 1.5s">${icon('usb')}</i></div>`;
const plugTheToken = comes(
  4,
  html`<div class="card panel">
    ${certCard({
      sha: '',
      company: 'شركة النيل للصناعات الغذائية',
      tax: '***789',
      exp: '22 ديسمبر 2028',
      expBad: false,
      tries: null,
      locked: false,
      confirmed: false,
    })}
    ${turns(14, pressed(12.8, html`<span class="button primary">تمام، الشهادة صح</span>`), tick('الشهادة اتقرت وإنت أكّدتها.'))}
  </div>`,
);

/**
 * The rows turn from waiting to signed 0.8 seconds apart, at 12, 12.8 and 13.6, which shows them
 * being signed one after another.
 */
const INVOICES = ['INV-2026-0142', 'INV-2026-0141', 'INV-2026-0139'];
/**
 * Each turn comes a little over a second after its press, 2.4 to 3.6 and 6.8 to 8, so the press is
 * seen before the button gives way to the tick.
 */
const linkAndSign = html`<div class="card panel">
  ${turns(3.6, pressed(2.4, html`<span class="button primary">تسجيل الدخول بجوجل</span>`), tick('الحساب مربوط.'))}
  ${comes(5, turns(8, pressed(6.8, html`<span class="button">افتح بوابة الفاتورة الإلكترونية</span>`), tick('البوابة متصلة.')))}
  ${comes(
    10,
    html`<ul>${INVOICES.map(
      (number, index) =>
        html`<li><bdi>${number}</bdi>${turns(12 + index * 0.8, pill('مستنية التوقيع', 'wait'), pill('اتوقّعت', 'ok'))}</li>`,
    )}</ul>`,
  )}
</div>`;

const ending = html`<div class="title">
  <p class="film-brand"><span class="brand-mark">${icon('check')}</span>كورفالين</p>
  <h1>كل شيء جاهز، ابدأ التوقيع</h1>
</div>`;

/** Each picture with the seconds of the film at which it comes and goes; times inside it count from its chapter. */
interface Picture {
  chapter: number;
  from: number;
  to: number;
  /** Stands under the chapter's title; a picture without it fills the screen. */
  beside?: unknown;
  content: TemplateResult;
}

/**
 * The first start is skipped because the pictures write 0 for it. The cast promises four chapters
 * without a check: with fewer, a start would be undefined and end up in the styles as such.
 */
const [, second, third, fourth] = CHAPTERS.map(({ n }) => chapterStart(n)) as [
  number,
  number,
  number,
  number,
];
/**
 * Each picture ends at the second where the next begins, so neither a gap nor an overlap arises;
 * keep the pairs equal when moving one. The last runs a second past the film, so the ending still
 * stands at the final moment.
 */
const PICTURES: readonly Picture[] = [
  { chapter: 1, from: 0, to: 4, content: opening },
  { chapter: 1, from: 4, to: second, beside: '', content: pinTheIcon },
  { chapter: 2, from: second, to: third, beside: '', content: installTheApp },
  { chapter: 3, from: third, to: fourth, beside: laptop, content: plugTheToken },
  { chapter: 4, from: fourth, to: 75.5, beside: '', content: linkAndSign },
  { chapter: 4, from: 75.5, to: VIDEO_SECS + 1, content: ending },
];

/**
 * The test is for undefined and not for any falsy value, since a picture may want the header with
 * its number and title but nothing drawn beside them.
 */
function picture({ chapter, from, to, beside, content }: Picture): TemplateResult {
  const title = CHAPTERS.find(({ n }) => n === chapter)?.title;
  return html`<section class="picture" style="--from: ${from}s; --to: ${to}s; --start: ${chapterStart(chapter)}s">
    ${beside === undefined ? '' : html`<header><span class="chapter-number">${chapter}</span>${title}${beside}</header>`}${content}
  </section>`;
}

// Runs on load, and must do so before showSecond is called, which can only reach animations of
// elements already on the page.
render(PICTURES.map(picture), document.body);

// The animations count in milliseconds: showSecond(42) pauses each one and sets it to 42000. As
// the time is set and not advanced, seconds can be asked for in any order, also backwards.
Object.assign(globalThis, {
  showSecond(second: number) {
    for (const animation of document.getAnimations()) {
      animation.pause();
      animation.currentTime = second * 1000;
    }
  },
});
