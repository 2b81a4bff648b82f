import { render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { icon } from '../../shared/view/icon';
import { html, type TemplateResult } from '../../shared/view/render';
import { timelineEntries } from '../timeline-entries';
import { folds, type KeyFields } from './advanced';
import type { BackupControl, BackupState } from './control';
import { statusCard } from './status-card';
import { timelineCard } from './timeline-card';
import './backup.css';

/** Paints the backup view. What the owner types, unfolds or has the keyboard on stays as it is. */
export function paintBackup(
  region: HTMLElement,
  state: BackupState,
  control: BackupControl,
  fields: KeyFields,
) {
  const entries = timelineEntries(state.local ?? [], state.cloud);
  const sections: Record<string, TemplateResult> = {
    status: statusCard(state, entries, control, fields.downloadKit),
    timeline: timelineCard(state, entries, control),
    folds: folds(state, control, fields),
  };
  // What the owner has to do stands right below the sentence that asks for it.
  const order = state.awaited ? ['status', 'folds', 'timeline'] : ['status', 'timeline', 'folds'];
  render(
    html`<header class="place-head">
        <h2 tabindex="-1">سجل النسخ الاحتياطي التلقائي المشفر</h2>
        <span class="pill" id="bk-security-pill" data-tone=${state.isOn ? 'ok' : 'wait'}>
          ${state.isOn ? html`النسخ التلقائي المشفر شغّال ✓ ${icon('lock')}` : 'النسخ التلقائي متوقف مؤقتاً'}
        </span>
      </header>
      ${repeat(
        order,
        (name) => name,
        (name) => sections[name],
      )}`,
    region,
  );
}
