import { live } from 'lit-html/directives/live.js';
import { KEY_ARCHIVE_AUTO_CFG } from '../../../archive/records';
import { html, type TemplateResult } from '../../../shared/view/render';
import { errorText, send } from '../../../shared/view/send';
import { announce } from '../../../shared/view/status-line';
import { scheduleOf, scheduleText } from '../../sync-texts';
import { changeWorkspace, workspace } from '../workspace';

export const schedule = () => scheduleOf(workspace.common[KEY_ARCHIVE_AUTO_CFG]);
export const scheduleLine = () => scheduleText(schedule());

/** How often the present month is read by itself. It stands in two places, in words of their own. */
export function scheduleSelect(id: string, options: Readonly<Record<string, string>>): TemplateResult {
  const { enabled, intervalMinutes = 60 } = schedule();
  const chosen = enabled === false ? '0' : String(intervalMinutes);
  return html`<select id=${id} @change=${choose}>
    ${Object.entries(options)
      // Numbers as keys would come first whatever their order; the hand-made one is last.
      .sort(([a], [b]) => (Number(a) || Infinity) - (Number(b) || Infinity))
      .map(
        ([value, text]) => html`<option value=${value} .selected=${live(value === chosen)}>${text}</option>`,
      )}
  </select>`;
}

async function choose({ currentTarget }: Event): Promise<void> {
  const minutes = Number((currentTarget as HTMLSelectElement).value);
  const answer = await send('portal-archive-autosync-set', {
    enabled: minutes > 0,
    intervalMinutes: minutes,
  });
  if (answer?.ok) return;
  announce(errorText(answer), 'bad');
  changeWorkspace({});
}
