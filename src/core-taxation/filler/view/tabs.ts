/*
 * Switches the return between its sales and purchases sides and makes sure that the page followed.
 * The tab is opened through a function of the context, through UI5's tab bar or through an element
 * with the role of a tab. After the last two the page is examined until the detected side and the
 * selected tab fit the wanted one. A page without any tab controls is no failure and is reported
 * as skipped.
 */
import { isFields } from '../../../shared/records';
import type { Mode } from '../mappings';
import type { Form10Discovery, Form10TabSwitch } from '../outcome';
import { assertSafeAction } from '../safe-action';
import { isTaken, SLOW_MS } from '../taken';
import { discoverIds, textOf } from './discover';
import { type Control, documentOf, type Form10PageContext, getUi5Core, safeClickTarget } from './page';

const LABELS: Record<Mode, string> = { sales: 'المبيعات', purchases: 'المشتريات' };
const NAMES: Record<Mode, RegExp> = { sales: /sales|مبيعات/i, purchases: /purch|مشتريات/i };

/** Brings a side of the return before the filler. */
export async function switchFormTab(mode: Mode, context: Form10PageContext = {}): Promise<Form10TabSwitch> {
  const label = LABELS[mode];
  // Guards against callers that aren't type-checked and pass another mode.
  if (!label) return { ok: false, error: 'INVALID_TAB_MODE', mode };
  assertSafeAction(label);
  if (context.switchTab) {
    const detail = await context.switchTab(mode, context);
    // Just false, or an object whose ok is false, counts as failure. A custom switch that returns
    // nothing has succeeded, and the page isn't examined after it.
    return detail === false || (isFields(detail) && detail.ok === false)
      ? { ok: false, error: 'TAB_SWITCH_FAILED', mode, detail }
      : { ok: true, switched: true, mode, via: 'custom' };
  }
  const opened = openInBar(mode, context) ?? openInPage(mode, context);
  if (!opened)
    return hasTabNavigationControls(context)
      ? { ok: false, error: 'TAB_SWITCH_FAILED', mode, reason: 'TARGET_TAB_NOT_FOUND' }
      : { ok: true, skipped: true, reason: 'NO_ICON_TAB_BAR' };

  // Kept outside the callback so that a failure can tell what was seen last. It is read after
  // isTaken, which must have run the callback at least once by then.
  let discovered!: Form10Discovery;
  const isThere = await isTaken(() => {
    discovered = discoverIds(context);
    const { detectedMode, selectedTab } = discovered;
    // 'unknown' and '?' don't speak against the switch. For sales, a detected 'purchases' does,
    // and so does a selected tab whose text lacks the sales label.
    return [mode, 'unknown'].includes(detectedMode) && (selectedTab === '?' || selectedTab.includes(label));
  }, SLOW_MS);
  const { detectedMode, selectedTab } = discovered;
  return isThere
    ? { ok: true, switched: true, mode, ...opened, selectedTab, discovered }
    : { ok: false, error: 'TAB_SWITCH_FAILED', mode, detectedMode, selectedTab };
}

export function hasTabNavigationControls(context: Form10PageContext): boolean {
  return Boolean(
    context.switchTab ?? findIconTabBar(context) ?? documentOf(context)?.querySelector('[role="tab"]'),
  );
}

function findIconTabBar(context: Form10PageContext): Control | undefined {
  const core = getUi5Core(context);
  const isBar = (control: Control | undefined) => Boolean(control?.setSelectedKey && control.getItems);
  const isNamedBar = (control: Control) =>
    control.getMetadata?.().getName?.() === 'sap.m.IconTabBar' || (isBar(control) && control.fireSelect);
  const marked = '.sapMITB, [role="tablist"], [id*="IconTabBar"], [id*="iconTabBar"]';
  // UI5's registry is searched before the markup. A marked element counts if the core knows a
  // control under its id that can list its items and select one by key.
  return (
    context.iconTabBar ??
    Object.values(core?.mElements ?? {}).find(isNamedBar) ??
    [...(documentOf(context)?.querySelectorAll(marked) ?? [])].map(({ id }) => core?.byId?.(id)).find(isBar)
  );
}

function openInBar(mode: Mode, context: Form10PageContext) {
  const bar = findIconTabBar(context);
  const item = bar?.getItems?.().find((one) => {
    const text = (one.getText?.() ?? '').trim();
    // Key and text are tested together, so a tab with the key "purch1" is found even if its text
    // says something else.
    return text.includes(LABELS[mode]) || NAMES[mode].test(`${one.getKey?.() ?? ''} ${text}`);
  });
  if (!bar || !item) return undefined;
  // An empty key falls back to the label too, which is why this is || and not ??.
  const key = item.getKey?.() || LABELS[mode];
  bar.setSelectedKey?.(key);
  // Selecting by code doesn't raise the bar's select event, so it is fired by hand. Otherwise the
  // page's handler wouldn't learn of the new tab.
  bar.fireSelect?.({ key, item, selectedItem: item, selectedKey: key });
  return { via: 'IconTabBar' as const, selectedKey: key };
}

function openInPage(mode: Mode, context: Form10PageContext) {
  const tabs = documentOf(context)?.querySelectorAll<HTMLElement>('[role="tab"]') ?? [];
  const tab = [...tabs].find((one) => textOf(one).includes(LABELS[mode]));
  if (!tab) return undefined;
  // A tab that is already selected isn't pressed again but still counts as opened.
  if (tab.getAttribute('aria-selected') !== 'true') safeClickTarget(tab, LABELS[mode], context);
  return { via: 'domTab' as const, selectedKey: textOf(tab) };
}
