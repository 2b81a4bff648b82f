import { pageNeighbours } from '../../navigation/view/page-neighbours';
import { quietly } from '../../shared/quietly';
import { companyRecord } from '../../shared/storage';
import type { Books } from '../books';
import { choosePeriod } from '../period/periods';
import { BOOKS } from '../records';
import { failure } from './failure';
import { hasTab, openTab, shownSub } from './tab-route';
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
    hasTab,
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
      return 'answer' in outcome
        ? paint(outcome.answer)
        : failure('تعذّر حساب هذه الأرقام', 'بياناتك محفوظة كما هي.');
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
