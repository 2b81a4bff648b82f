import { pause } from '../../shared/pause';
import { send } from '../../shared/view/send';
import { type Lined, lacksQuantities } from '../document-gaps';

const PATIENCE_MS = 5000;
/** Who goes through a list of invoices by its keys asks for none of them. */
const PASSING_MS = 500;

/** An invoice with the quantities that an earlier version didn't keep, where the portal's login is open. */
export async function asSent<D extends Lined>(doc: D): Promise<D> {
  const { uuid = '', monthKey = '' } = doc;
  if (!lacksQuantities(doc)) return doc;
  const answer = await Promise.race([send('portal-document', { uuid, monthKey }), pause(PATIENCE_MS)]);
  return answer?.ok ? { ...doc, ...answer.document } : doc;
}

/** Completes a copy by what the portal tells a moment later. What its owner has made of it by then stays. */
export async function completeCopy<D extends Lined>(
  copied: D,
  isAsCopied: () => boolean,
  use: (whole: D) => void,
): Promise<void> {
  if (!lacksQuantities(copied)) return;
  await pause(PASSING_MS);
  const whole = isAsCopied() ? await asSent(copied) : copied;
  if (whole !== copied && isAsCopied()) use(whole);
}
