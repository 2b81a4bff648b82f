import { platform } from './platform';
import { quietly } from './quietly';

/** Runs a task at every tick of an alarm. Call it in the worker's first pass: the browser wakes the worker for it. */
export function onAlarm(name: string, task: () => unknown): void {
  platform.alarms.onAlarm.addListener((alarm) => {
    if (alarm.name === name) quietly(task);
  });
}

/** As `onAlarm`, with an alarm that ticks every so many minutes for as long as the extension is installed. */
export function everyMinutes(minutes: number, name: string, task: () => unknown): void {
  onAlarm(name, task);
  quietly(() => ensureAlarm(name, minutes));
}

/** Leaves an alarm that is right as it is: making it anew would put off its next tick. */
export async function ensureAlarm(name: string, periodInMinutes: number): Promise<void> {
  const alarm = await platform.alarms.get(name);
  if (alarm?.periodInMinutes === periodInMinutes) return;
  await platform.alarms.create(name, { delayInMinutes: periodInMinutes, periodInMinutes });
}
