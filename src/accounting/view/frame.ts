import { html, nothing, render } from 'lit-html';
import { sapProgress } from '../../core-taxation/view/sync-progress';
import { workOn } from './company-work';
import { failure } from './failure';
import { head } from './head';
import { showPanel } from './panel';
import { rail } from './rail';
import { syncProgress } from './sync/progress-panel';
import { shownTab } from './tab-route';
import type { Work } from './work';
import { workspace } from './workspace';
import './frame.css';
import './parts/bars.css';
import { KEY_ARCHIVE_SYNC_PROGRESS } from '../../archive/records';

/** On a narrow page the rail folds behind its button. */
let isMenuOpen = false;
let work: Work | null = null;

export function paintFrame(region: HTMLElement): void {
  const repaint = () => paintFrame(region);
  const openMenu = (open: boolean) => {
    if (open === isMenuOpen) return;
    isMenuOpen = open;
    repaint();
    document.getElementById(open ? `acc-tab-${shownTab()}` : 'acc-mobile-menu-btn')?.focus();
  };
  const close = () => openMenu(false);
  const { books, opening, failed, common } = workspace;
  if (!books || opening) work = null;
  else if (work?.books.company.rin !== books.company.rin) work = workOn(books);
  render(
    html`${rail(isMenuOpen, close)}
      <div class="acc-work">
        ${head(work, isMenuOpen, () => openMenu(!isMenuOpen))}
        ${failed ? failure('تعذّرت قراءة دفاترك من المتصفح', 'لم يتغيّر أي شيء مما حفظته.') : nothing}
        <div id="acc-panels" ?hidden=${failed}></div>
      </div>
      ${syncProgress(common[KEY_ARCHIVE_SYNC_PROGRESS])}${sapProgress()}`,
    region,
  );
  showPanel(document.getElementById('acc-panels')!, work, shownTab());
}
