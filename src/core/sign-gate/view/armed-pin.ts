import { platform } from '../../../shared/platform';
import { sessionArea, storageGet } from '../../../shared/storage';
import { ARMED_PIN_TTL_MS, type ArmedPin, KEY_ARMED_PIN } from '../armed-pin';

/** Tells until when a PIN waits for the next signature: null once it was used or is dead. */
export function followArmedPin(paint: (until: number | null) => void): void {
  let ending: ReturnType<typeof setTimeout> | undefined;
  const take = (armed: ArmedPin | undefined) => {
    clearTimeout(ending);
    const left = armed ? armed.at + ARMED_PIN_TTL_MS - Date.now() : 0;
    if (left > 0) ending = setTimeout(() => paint(null), left);
    paint(left > 0 ? Date.now() + left : null);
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
