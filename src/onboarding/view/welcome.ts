import { CARD_KEYS, lacksCard } from '../../backup/card';
import { KEY_ACCOUNT } from '../../core/account/account-record';
import { KEY_HALTED } from '../../core/sign-gate/halt';
import { watchToken } from '../../core/signing-app/token-watch';
import { WELCOME_KEY } from '../../core/whats-new';
import { KEY_PORTAL_LIVE } from '../../portal/portal-presence';
import { platform } from '../../shared/platform';
import type { Stored } from '../../shared/storage';
import { closeDialog, openDialog } from '../../shared/view/dialog';
import { follow } from '../../shared/view/follow';
import { detectRuntimeOs, hostOs } from '../../shared/view/host-os';
import { keepFocus } from '../../shared/view/keep-focus';
import { html, nothing, show } from '../../shared/view/render';
import { deliver } from '../../shared/view/send';
import { type ChecklistInput, view, waitsForWorld } from '../checklist';
import { diagnostics } from '../diagnostics';
import { osLabels } from '../os-labels';
import { parseWhatsNew } from '../releases';
import { createFilm } from './film';
import { signIn } from './sign-in';
import { closeOwnTab } from './tab';
import { followToolbarPin } from './toolbar-pin';
import { remember } from './welcome-memory';
import type { WelcomeActions } from './welcome-model';
import { footer, TOP_BAR, welcomePage } from './welcome-page';
import { WHATS_NEW, whatsNewSheet } from './whats-new-sheet';

const RECORDS = [KEY_ACCOUNT, KEY_HALTED, WELCOME_KEY, KEY_PORTAL_LIVE, ...CARD_KEYS] as const;
const COPIED_MS = 2200;

/** Leads a new owner through the set-up: each step ticks itself off as it comes true. */
export function install(page: Document): boolean {
  const main = page.getElementById('welcome');
  if (!main) return false;
  const ownVersion = platform.runtime.getManifest().version;
  const newsOf = parseWhatsNew(location.search);

  let records: Stored<(typeof RECORDS)[number]> = {};
  let pinned: boolean | null = null;
  let wrongSha = '';
  let chosenChapter = 0;
  let isChecking = false;
  let recheckCount = 0;
  let copied: 'yes' | 'no' | null = null;

  const input = (): ChecklistInput => ({
    pinned,
    host: watch.status,
    account: records[KEY_ACCOUNT],
    halted: records[KEY_HALTED],
    welcome: records[WELCOME_KEY] ?? {},
    wrongSha,
  });

  const paint = () => {
    const checklist = view(input());
    page.body.dataset.view = checklist.allDone ? 'done' : 'setup';
    const model = {
      view: checklist,
      labels: osLabels(hostOs(watch.status)),
      portal: records[KEY_PORTAL_LIVE] ?? { open: false, loggedIn: false },
      lacksCard: lacksCard(records),
      noMore: records[WELCOME_KEY]?.noMore === true,
      isChecking,
      recheckCount,
      copied,
    };
    const news = newsOf ? whatsNewSheet(newsOf, checklist, () => closeDialog(WHATS_NEW)) : nothing;
    const focused = page.activeElement;
    show(main, html`${welcomePage(model, film, actions)}${news}`);
    // The pressed control may be gone with its step: the keyboard goes on in the next one.
    if (!focused?.isConnected) for (const next of page.querySelectorAll('[data-next]')) keepFocus(next);
  };

  const watch = watchToken({
    askWorker: () => deliver('token-status'),
    isWaiting: () => !page.hidden && waitsForWorld(view(input()), records[KEY_HALTED]),
    onAnswer() {
      isChecking = false;
      paint();
    },
  });
  const film = createFilm({
    chapter: () => chosenChapter || (view(input()).current ?? 0),
    onChapter(chapter) {
      chosenChapter = chapter;
      paint();
    },
  });
  const actions: WelcomeActions = {
    recheck() {
      if (isChecking) return;
      isChecking = true;
      recheckCount++;
      paint();
      watch.ask();
    },
    confirmToken: (sha) => remember({ certOk: sha }),
    rejectToken(sha) {
      wrongSha = sha;
      paint();
    },
    signIn,
    stopOpening: () => remember({ noMore: true }),
    async copyDiagnostics() {
      const text = diagnostics(input(), view(input()), ownVersion, new Date().toISOString());
      const say = (outcome: typeof copied) => {
        copied = outcome;
        paint();
      };
      await navigator.clipboard.writeText(text).then(
        () => say('yes'),
        () => say('no'),
      );
      setTimeout(say, COPIED_MS, null);
    },
    closePage: closeOwnTab,
  };

  show(page.getElementById('top-bar')!, TOP_BAR);
  show(page.getElementById('page-footer')!, footer(ownVersion));
  paint();
  if (newsOf) openNews(page);

  watch.ask();
  follow(RECORDS, (stored) => {
    records = stored;
    paint();
    watch.plan();
  });
  followToolbarPin(page, (isOnToolbar) => {
    pinned = isOnToolbar;
    paint();
  });
  void detectRuntimeOs().then(paint);
  const wake = () => (page.hidden ? watch.plan() : watch.ask());
  page.addEventListener('visibilitychange', wake);
  addEventListener('focus', wake);
  return true;
}

/** Once closed, the notes stay closed when the page is loaded again. */
function openNews(page: Document): void {
  openDialog(WHATS_NEW);
  page.getElementById(WHATS_NEW)?.addEventListener('close', () => {
    history.replaceState(null, '', location.pathname);
  });
}
