import { platform } from '../../../shared/platform';
import { sessionArea, storageGet } from '../../../shared/storage';
import { ARMED_PIN_TTL_MS, type ArmedPin, KEY_ARMED_PIN } from '../armed-pin';

/** What the owner is told once a run that waited for the PIN has it. */
export const PIN_SAVED = 'اتحفظ الرقم السري ✓ — بنكمّل الإدخال دلوقتي';

/** A PIN that waits for the next signature, until then. */
export type WaitingPin = Pick<ArmedPin, 'forRun'> & { until: number };

/** Tells of a PIN that waits for the next signature: null once it was used or is dead. */
export function followArmedPin(paint: (pin: WaitingPin | null) => void): void {
  let ending: ReturnType<typeof setTimeout> | undefined;
  const take = (armed: ArmedPin | undefined) => {
    clearTimeout(ending);
    const until = armed ? armed.at + ARMED_PIN_TTL_MS : 0;
    const left = until - Date.now();
    if (left > 0) ending = setTimeout(() => paint(null), left);
    paint(left > 0 ? { until, forRun: armed?.forRun } : null);
  };
  const area = sessionArea();
  if (!area) return;
  platform.storage.onChanged.addListener((changes, name) => {
    const change = changes[KEY_ARMED_PIN];
    if (name === 'session' && change) take(change.newValue as ArmedPin | undefined);
  });
  storageGet(area, [KEY_ARMED_PIN]).then(
    (stored) => take(stored[KEY_ARMED_PIN]),
    () => undefined,
  );
}
