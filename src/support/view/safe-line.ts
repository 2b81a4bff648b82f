import { icon } from '../../shared/view/icon';
import { html } from '../../shared/view/render';

/** Stands below everything that begins a request. */
export const SAFE = html`<p class="sp-safe">${icon('lock')}الفلاشة والرقم السري مبيوصلوش للسيرفر.</p>`;
