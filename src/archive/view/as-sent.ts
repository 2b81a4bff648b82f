import { pause } from '../../shared/pause';
import { send } from '../../shared/view/send';
import { isTaxUntold, type Lined, lacksQuantities } from '../document-gaps';

const PATIENCE_MS = 5000;
/** Who goes through a list of invoices by its keys asks for none of them. */
const PASSING_MS = 500;

const isPartial = (doc: Lined) => lacksQuantities(doc) || isTaxUntold(doc);

/** An invoice with what the archive doesn't have of it, where the portal's login is open. */
export async function asSent<D extends Lined>(doc: D): Promise<D> {
  const { uuid = '', monthKey = '' } = doc;
  if (!isPartial(doc)) return doc;
  const answer = await Promise.race([send('portal-document', { uuid, monthKey }), pause(PATIENCE_MS)]);
  return answer?.ok ? { ...doc, ...answer.document } : doc;
}

/** Completes a copy by what the portal tells a moment later. What its owner has made of it by then stays. */
export async function completeCopy<D extends Lined>(
  copied: D,
  isAsCopied: () => boolean,
  use: (whole: D) => void,
): Promise<void> {
  if (!isPartial(copied)) return;
  await pause(PASSING_MS);
  const whole = isAsCopied() ? await asSent(copied) : copied;
  if (whole !== copied && isAsCopied()) use(whole);
}
