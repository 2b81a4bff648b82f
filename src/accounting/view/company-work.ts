import { pageNeighbours } from '../../navigation/view/page-neighbours';
import { quietly } from '../../shared/quietly';
import { companyRecord } from '../../shared/storage';
import { emptyState } from '../../shared/view/empty-state';
import { html } from '../../shared/view/render';
import type { Books } from '../books';
import { choosePeriod } from '../period/periods';
import { BOOKS } from '../records';
import { openTab, shownSub } from './tab-route';
import { WAITING, type Work } from './work';
import { changeWorkspace, keepPeriods, reloadBooks, workspace } from './workspace';

/** The work on a company's books, from when they open until another company's do. */
export function workOn(opened: Books): Work {
  const { rin } = opened.company;
  let latest = opened;
  const isOnShow = () => workspace.books?.company.rin === rin;
  const books = () => {
    if (isOnShow()) latest = workspace.books!;
    return latest;
  };
  return {
    get books() {
      return books();
    },
    get periods() {
      return workspace.periods!;
    },
    get sub() {
      return shownSub();
    },
    repaint: () => changeWorkspace({}),
    openTab,
    choosePeriod: (value) => keepPeriods(choosePeriod(workspace.periods!, value, books().outline)),
    paintWith(question, choices, paint) {
      const asked = books();
      const outcome = asked.answered(question, choices);
      if (!outcome) {
        const repaint = () => changeWorkspace({});
        asked.ask(question, choices).then(repaint, repaint);
        return WAITING;
      }
      return 'answer' in outcome ? paint(outcome.answer) : unanswered();
    },
    async change(field, change, reason) {
      try {
        await companyRecord(BOOKS[field], rin).change(change as never);
      } catch {
        return false;
      }
      quietly(() => pageNeighbours.backup?.scheduleActionGroupBackup(reason));
      if (isOnShow()) await reloadBooks();
      return true;
    },
  };
}

function unanswered() {
  return html`<section class="card empty-state">${emptyState({
    icon: 'alert',
    title: 'تعذّر حساب هذه الأرقام',
    text: 'بياناتك محفوظة كما هي.',
    actions: html`<button type="button" class="primary" @click=${() => reloadBooks()}>إعادة المحاولة</button>`,
  })}</section>`;
}
