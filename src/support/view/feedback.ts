import { KEY_ACCOUNT } from '../../core/account/account-record';
import { quietly } from '../../shared/quietly';
import { localArea, type Stored, type StoredRecords, storageRemove, storageSet } from '../../shared/storage';
import { follow } from '../../shared/view/follow';
import { keepFocus } from '../../shared/view/keep-focus';
import { nothing, show } from '../../shared/view/render';
import {
  isId,
  KEY_FEEDBACK_HINT_SEEN,
  KEY_SUPPORT,
  KEY_SUPPORT_NOTICE_SEEN,
  KEY_SUPPORT_OPEN,
  type SupportHandoff,
} from '../records';
import { answerBanner, entryView, freshAnswer } from './entry';
import { createInbox } from './inbox';
import { createPanel } from './panel';
import './entry.css';

const ENTRY_RECORDS = [KEY_SUPPORT, KEY_SUPPORT_NOTICE_SEEN, KEY_FEEDBACK_HINT_SEEN] as const;
/** A click on a notice that no page took in this time is forgotten. */
const HANDOFF_MAX_AGE_MS = 10 * 60_000;
const CLOCK_SLACK_MS = 60_000;

/** The way to the maker's support desk, and the panel behind it. */
export function install(page: Document): boolean {
  const entry = page.getElementById('fb-entry');
  const news = page.getElementById('fb-ub');
  const region = page.getElementById('fb-scrim');
  if (!entry || !news || !region) return false;

  let records: Stored<(typeof ENTRY_RECORDS)[number]> = {};
  let isOpen = false;
  /** The thread that the address names; the view router is about to take its place. */
  let asked = threadInAddress();
  /** Whose requests the panel holds. */
  let owner = '';

  const inbox = createInbox(() => {
    panel.listChanged();
    paint();
  });
  const panel = createPanel(region, inbox, {
    threadRead({ id }) {
      if (records.quorvalen_support?.newest_thread_id === id) markSeen();
    },
    toggled(open) {
      isOpen = open;
      paint();
      if (!open) keepFocus(page.getElementById('fb-open'));
    },
  });

  /** A mark that could not be kept only means that the owner is told once more. */
  const mark = (seen: Partial<StoredRecords>) => quietly(() => storageSet(localArea(), seen));
  const hideHint = () => records[KEY_FEEDBACK_HINT_SEEN] || mark({ [KEY_FEEDBACK_HINT_SEEN]: true });
  const markSeen = () => {
    const at = records[KEY_SUPPORT]?.newest_staff_at;
    if (at) mark({ [KEY_SUPPORT_NOTICE_SEEN]: at });
  };
  const openAnswer = () => {
    const thread = freshAnswer(records);
    if (!thread) return;
    hideHint();
    markSeen();
    void panel.openThread(thread);
  };
  const open = () => {
    hideHint();
    panel.open();
  };

  function paint(): void {
    show(entry!, entryView(records, isOpen, { open, openAnswer, hideHint }));
    const fresh = freshAnswer(records);
    const thread = inbox.list?.threads.find(({ id }) => id === fresh);
    show(news!, fresh ? answerBanner(thread, openAnswer) : nothing);
  }

  follow(ENTRY_RECORDS, (changed) => {
    records = changed;
    paint();
  });
  follow([KEY_SUPPORT_OPEN], ({ [KEY_SUPPORT_OPEN]: handoff }) => {
    if (!handoff) return;
    quietly(() => storageRemove(localArea(), [KEY_SUPPORT_OPEN]));
    if (isFresh(handoff)) openAsked(handoff.id);
  });
  addEventListener('hashchange', () => openAsked(threadInAddress()));

  /** A thread asked for while no account is linked has to wait for one. */
  function openAsked(id = asked): void {
    asked = owner ? undefined : id;
    if (owner && id) void panel.openThread(id);
  }

  follow([KEY_ACCOUNT], ({ [KEY_ACCOUNT]: account }) => {
    if (!account?.linked || account.email === owner) return;
    if (owner) {
      inbox.forget();
      panel.reset();
    }
    owner = account.email;
    void inbox.refresh({ peek: true });
    openAsked();
  });
  return true;
}

function threadInAddress(): string | undefined {
  return /^#support=([0-9a-f]{32})$/.exec(location.hash)?.[1];
}

function isFresh({ id, at }: SupportHandoff): boolean {
  const age = Date.now() - at;
  return isId(id) && age >= -CLOCK_SLACK_MS && age <= HANDOFF_MAX_AGE_MS;
}
