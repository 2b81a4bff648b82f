import { html, render } from 'lit-html';
import type { TabId } from '../tabs';
import { gapsIn } from './gaps';
import { skeleton } from './parts/skeleton';
import { TABS } from './tabs';
import { type Painted, WAITING, type Work } from './work';

interface OpenTab {
  section: HTMLElement;
  paint: () => Painted;
}

/** The company's tabs that were open since it was; each keeps its fields as they were left. */
let tabs = new Map<TabId, OpenTab>();
let workOfTabs: Work | null = null;
let emptying: ReturnType<typeof setTimeout> | undefined;

/** Bars stand in for figures only when these take long: a flash of them would disturb more than it says. */
const SKELETON_AFTER_MS = 200;

/** Shows a tab in its place. While the books work out its figures, what stood there stays for a moment. */
export function showPanel(place: HTMLElement, work: Work | null, tab: TabId): void {
  if (work !== workOfTabs) {
    workOfTabs = work;
    tabs = new Map();
    place.replaceChildren();
  }
  const open = work && openTab(work, tab);
  const painted = open ? open.paint() : WAITING;
  const isWaiting = painted === WAITING;
  place.ariaBusy = String(isWaiting);
  if (!isWaiting) {
    clearTimeout(emptying);
    emptying = undefined;
    render(html`${gapsIn(work!, tab)}${painted}`, open!.section);
    if (place.firstChild !== open!.section) place.replaceChildren(open!.section);
  } else if (!open || place.firstChild !== open.section) {
    emptying ??= setTimeout(() => {
      emptying = undefined;
      if (place.ariaBusy === 'true') place.replaceChildren(skeleton());
    }, SKELETON_AFTER_MS);
  }
}

function openTab(work: Work, tab: TabId): OpenTab {
  const known = tabs.get(tab);
  if (known) return known;
  const section = document.createElement('section');
  section.id = `acc-panel-${tab}`;
  section.className = 'acc-panel';
  section.role = 'tabpanel';
  section.setAttribute('aria-labelledby', `acc-tab-${tab}`);
  const opened = { section, paint: TABS[tab]!(work) };
  tabs.set(tab, opened);
  return opened;
}
