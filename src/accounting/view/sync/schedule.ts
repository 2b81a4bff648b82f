import { KEY_ARCHIVE_AUTO_CFG } from '../../../archive/records';
import { choicesOf } from '../../../shared/choice';
import { isInPhoneApp } from '../../../shared/view/host-os';
import type { TemplateResult } from '../../../shared/view/render';
import { errorText, send } from '../../../shared/view/send';
import { announce } from '../../../shared/view/status-line';
import { selectInput } from '../../../shared/view/typed-field';
import { scheduleOf, scheduleText } from '../../sync-texts';
import { changeWorkspace, workspace } from '../workspace';

export const schedule = () => scheduleOf(workspace.common[KEY_ARCHIVE_AUTO_CFG]);
export const scheduleLine = () =>
  isInPhoneApp() ? 'السحب من البوابة يتم من كورفالين على الكمبيوتر' : scheduleText(schedule());

/** How often the present month is read by itself. It stands in two places, in words of their own. */
export function scheduleSelect(id: string, options: Readonly<Record<string, string>>): TemplateResult {
  const { enabled, intervalMinutes = 60 } = schedule();
  const chosen = enabled === false ? '0' : String(intervalMinutes);
  // Numbers as keys come first whatever their order; the hand-made one is last.
  const texts = Object.entries(options).sort(([a], [b]) => (Number(a) || Infinity) - (Number(b) || Infinity));
  return selectInput(id, choicesOf(texts), chosen, choose);
}

async function choose(chosen: string): Promise<void> {
  const minutes = Number(chosen);
  const answer = await send('portal-archive-autosync-set', {
    enabled: minutes > 0,
    intervalMinutes: minutes,
  });
  if (answer?.ok) return;
  announce(errorText(answer), 'bad');
  changeWorkspace({});
}
