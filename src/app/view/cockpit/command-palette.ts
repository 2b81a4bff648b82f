/*
 * Draws a dialog that searches commands and queued invoices, and runs the one chosen. `install`
 * finds the region and draws the closed dialog; `openCommandPalette` loads the invoices, redraws
 * and opens it. Each change of the field calls `paint` again with the new text, against the
 * invoices already loaded, so typing never reads the store. Invoices, fixed commands and the
 * ledger search all become a `Command`, so a click and Enter end in the same `run`.
 */
import { pageNeighbours } from '../../../navigation/view/page-neighbours';
import { formatTotal } from '../../../queue/amounts';
import { sortItems } from '../../../queue/item';
import { storedTable } from '../../../queue/items-store';
import type { QueueItem } from '../../../queue/records';
import { cloneFromQueueItem } from '../../../quick-invoice/view/composer';
import { isolated } from '../../../shared/text';
import { closeDialog, openDialog } from '../../../shared/view/dialog';
import { icon } from '../../../shared/view/icon';
import { html, nothing, show, type TemplateResult } from '../../../shared/view/render';
import { findCommands } from '../../cockpit/search';
import { type Command, fixedCommands } from './commands';
import './command-palette.css';

const DIALOG = 'qvn-cmdk-modal';

let region: HTMLElement | null = null;
/** As they were when the palette was opened, the newest first. */
let items: readonly QueueItem[] = [];

/** One field that finds every command and every invoice of the queue. */
export function install(page: Document): boolean {
  region = page.getElementById('command-palette');
  // Without a region, `openCommandPalette` and `paint` also return without doing anything.
  if (!region) return false;
  paint('');
  return true;
}

export async function openCommandPalette(): Promise<void> {
  // Only an owner whose account is linked has anything to command.
  if (!region?.checkVisibility()) return;
  // If the queue can't be read, the palette still opens, with commands only.
  items = sortItems(await storedTable().catch(() => ({})));
  // Painted before opening, so that the last search and its results are gone when the dialog
  // appears.
  paint('');
  openDialog(DIALOG);
}

function paint(search: string): void {
  const found = findCommands(fixedCommands(), items, search);
  // The order decides what Enter runs: an invoice before a command, and the ledger search last.
  // When nothing else is found, the ledger search comes first and Enter runs it. It is added after
  // the limit in `findCommands`, so it isn't cut off by a full list.
  const commands = [...found.items.map(copying), ...found.commands, ...inLedger(search.trim())];
  const run = ({ run: act }: Command) => {
    // Closed first, so that whatever the command opens doesn't find the palette still in its way.
    closeDialog(DIALOG);
    act();
  };
  const onKey = (event: KeyboardEvent) => {
    // While an input method is composing, Enter and the arrows belong to it and must not run or
    // move anything.
    if (event.isComposing) return;
    const [first] = commands;
    // Only Enter in the field runs the first entry. On a focused button it is left to the browser,
    // whose click runs that button's own command.
    if (event.key === 'Enter' && event.target instanceof HTMLInputElement && first) {
      event.preventDefault();
      run(first);
    } else if (event.key === 'ArrowDown' || event.key === 'ArrowUp') moveFocus(event);
  };
  if (!region) return;
  // A press whose target is the dialog itself, not something inside it, fell on the backdrop or
  // bare edge and closes it.
  show(
    region,
    html`<dialog
      id=${DIALOG}
      class="palette"
      aria-label="بحث وأوامر سريعة"
      @keydown=${onKey}
      @pointerdown=${(event: Event) => event.target === event.currentTarget && closeDialog(DIALOG)}
    >
      <div class="palette-search">
        ${icon('search')}
        <input
          id="qvn-cmdk-input"
          autofocus
          autocomplete="off"
          aria-label="ابحث أو اكتب أمراً"
          aria-controls="qvn-cmdk-list"
          placeholder="ابحث برقم فاتورة، اسم عميل، أو اكتب أمراً سريعاً (إصدار فاتورة، ساب، سنوي، فلاشة عن بُعد)…"
          .value=${search}
          @input=${({ currentTarget }: Event) => paint((currentTarget as HTMLInputElement).value)}
        />
        <kbd>ESC</kbd>
      </div>
      <div id="qvn-cmdk-list">
        ${commands.map((command, index) => entry(command, index === 0, () => run(command)))}
        ${
          found.items.length || found.commands.length
            ? nothing
            : html`<p class="note">مفيش فاتورة في الطابور ولا أمر بالكلام ده.</p>`
        }
      </div>
    </dialog>`,
  );
}

/** Invoices that left the queue, and all others, are in the books. */
function inLedger(text: string): Command[] {
  const { accounting } = pageNeighbours;
  if (!text || !accounting?.hasTab('ledger')) return [];
  const title = `ابحث عن «${isolated(text)}» في دفتر الفواتير`;
  return [{ title, sub: 'كل الفواتير والإيصالات، في كل السنوات', run: () => accounting.searchLedger(text) }];
}

function copying(item: QueueItem): Command {
  return {
    title: `فاتورة بالطابور: ${isolated(item.internal_id ?? '')} — ${isolated(item.buyer_name || 'عميل')}`,
    sub: `${isolated(formatTotal(item))} · نسخ كفاتورة جديدة`,
    run: () => cloneFromQueueItem(item),
  };
}

function entry({ title, sub }: Command, isFirst: boolean, run: () => void): TemplateResult {
  // The mark shows what Enter in the field would run; it doesn't follow the focus through the
  // list.
  return html`<button type="button" data-active=${isFirst ? '1' : nothing} @click=${run}>
    <span>${title}${sub ? html`<small>${sub}</small>` : nothing}</span><kbd aria-hidden="true">↵</kbd>
  </button>`;
}

/** From the field through the list and back. */
function moveFocus(event: KeyboardEvent): void {
  const places = [...(region?.querySelectorAll<HTMLElement>('input, #qvn-cmdk-list button') ?? [])];
  // The field is place 0 and the first entry place 1, so ArrowUp from that entry returns to the
  // field.
  const next = places.indexOf(event.target as HTMLElement) + (event.key === 'ArrowDown' ? 1 : -1);
  event.preventDefault();
  // Beyond either end there is no such place, and the focus stays where it is.
  places[next]?.focus();
}
