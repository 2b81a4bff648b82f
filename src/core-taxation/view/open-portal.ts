import { faultText } from '../../shared/not-on-phone';
import { send } from '../../shared/view/send';
import { announce, UNEXPECTED_ERROR } from '../../shared/view/status-line';

/** Goes to the application, or to the site through which the owner gets to it. */
export async function openPortal(target: 'sap' | 'workspace'): Promise<void> {
  const answer = await send('sap-open-workspace', { target });
  if (!answer?.ok) announce(faultText(answer, UNEXPECTED_ERROR), 'bad');
}
