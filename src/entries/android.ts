import '../android/view/android.css';
import { followAccount } from '../android/account';
import { androidBridge } from '../android/bridge';
import { readManifest } from '../android/manifest';
import { phoneMessages } from '../android/messages';
import { nativeFetch } from '../android/native-fetch';
import { phoneNote } from '../android/phone-note';
import { phonePlatform } from '../android/platform';
import { phoneStorage } from '../android/storage';
import { tellOwner } from '../android/view/notice';
import { leadToApp, pageSide } from '../android/view/page-side';
import { type Platform, usePlatform } from '../shared/platform';
import { quietly } from '../shared/quietly';
import { readClockGap } from '../shared/right-time';

/**
 * The Android app puts this script and its styles into every page, ahead of all others. A browser loads neither.
 */
const bridge = androidBridge();
if (bridge) {
  const manifest = readManifest();
  const storage = phoneStorage(bridge);
  const requests = nativeFetch(bridge, fetch.bind(globalThis));
  const side = pageSide(bridge);
  const answer = phoneMessages(bridge, manifest.version);
  const chrome = phonePlatform(
    storage,
    manifest,
    async (message) => {
      const reply = await answer(message);
      const note = phoneNote(reply);
      if (note) tellOwner(note);
      return reply;
    },
    side,
  ) as unknown as Platform;
  usePlatform(chrome);
  Object.assign(globalThis, {
    chrome,
    fetch: requests.fetch,
    __qvOnHttpResult: requests.answered,
    __qvOnStorageChanged: storage.changedByApp,
  });
  leadToApp(document, bridge, side);
  document.documentElement.dataset.qvAndroidApp = '1';
  quietly(readClockGap);
  quietly(followAccount);
}
