import { connectPollTick, registerLeasedPoll } from '../connect/connections/poll';
import { qSync } from '../queue/sync';
import { onAlarm } from '../shared/alarm';
import { APP_PAGE, openOwnPage } from '../shared/own-pages';
import { platform } from '../shared/platform';
import { quietly } from '../shared/quietly';
import { focusTabQuiet } from '../shared/tabs';
import { endBlock, getRun } from '../submissions/run-record';
import { RUN_ALARM, STATUS_WATCH_ALARM } from './alarms';
import { isRunBusy, runCycle } from './cycle/cycle';
import { pollPendingSubmitted } from './verdicts/status-watch';

/** Refreshes the queue and starts a run for as long as the extension is installed. */
const QUEUE_ALARM = 'quorvalen-queue';
const QUEUE_PERIOD_MIN = 5;

/** Adds what starts runs by itself; called in the worker's first pass. */
export function registerRunner(): void {
  onAlarm(QUEUE_ALARM, feed);
  registerLeasedPoll();
  onAlarm(RUN_ALARM, () => runCycle('tick'));
  onAlarm(STATUS_WATCH_ALARM, () => (isRunBusy() ? undefined : pollPendingSubmitted()));
  quietly(ensureQueueAlarm);
  platform.runtime.onInstalled.addListener(() => quietly(afterInstall));
  platform.runtime.onStartup.addListener(() => quietly(feed));
  platform.notifications.onClicked.addListener((id) => quietly(() => openNotice(id)));
}

/** New invoices first. A refresh never rejects, so a run always follows. */
export async function feed(): Promise<void> {
  await connectPollTick().catch(() => undefined);
  await qSync();
  await runCycle('feed');
}

/** Leaves an alarm that is right as it is: a worker that starts again and again would put it off for ever. */
async function ensureQueueAlarm(): Promise<void> {
  const alarm = await platform.alarms.get(QUEUE_ALARM);
  if (alarm?.periodInMinutes !== QUEUE_PERIOD_MIN) await setQueueAlarm();
}

function setQueueAlarm(): Promise<void> {
  return platform.alarms.create(QUEUE_ALARM, { delayInMinutes: 1, periodInMinutes: QUEUE_PERIOD_MIN });
}

/** A new version may get through what stopped the old one, and approve again what failed under it. */
async function afterInstall(): Promise<void> {
  await setQueueAlarm();
  if ((await getRun()).code === 'ERROR_LIMIT') await endBlock();
  await qSync();
}

async function openNotice(id: string): Promise<void> {
  if (id === 'qv-login') {
    const { tabId } = await getRun();
    if (tabId !== undefined) await focusTabQuiet(tabId);
  } else if (id === 'qv-sap-alerts') await openOwnPage(`${APP_PAGE}#accounting/sap`);
  else if (id.startsWith('qv-')) await openOwnPage(APP_PAGE);
}
