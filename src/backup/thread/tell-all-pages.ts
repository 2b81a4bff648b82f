import type { BackupEvents } from '../events';
import { readAnew } from '../timeline';

type Told = { [Name in keyof BackupEvents]: [Name, ...Parameters<BackupEvents[Name]>] }[keyof BackupEvents];

/** Every main page has a thread of its own; what one of them did, the owner may be looking for on another. */
export function tellAllPages(page: BackupEvents): BackupEvents {
  const others = new BroadcastChannel('quorvalen-backup');
  const tellPage = ([name, given]: Told) => (page[name] as (given: unknown) => unknown)(given);
  const tellAll = (told: Told) => {
    others.postMessage(told);
    return tellPage(told);
  };
  others.onmessage = ({ data }: MessageEvent<Told>) => {
    if (data[0] === 'snapshotsMarked') readAnew(data[1]);
    return tellPage(data);
  };
  return {
    snapshotsMarked: (ids) => tellAll(['snapshotsMarked', ids]),
    cloudListed: (snapshots) => tellAll(['cloudListed', snapshots]),
    restoredByItself: (result) => tellAll(['restoredByItself', result]),
    saved: (isKept) => tellAll(['saved', isKept]),
  };
}
