import { repeat } from 'lit-html/directives/repeat.js';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import './table.css';

/** What a cell holds decides how it looks, and where it goes on a phone. */
type Kind =
  | 'date'
  | 'id'
  | 'code'
  /** From outside, of any length: takes the room that the others leave. */
  | 'name'
  /** The product's own short words. */
  | 'own'
  | 'text'
  | 'amount'
  /** Of a row's figures the one that counts. */
  | 'amount sum'
  | 'count'
  | 'rate'
  | 'kind'
  | 'state'
  | 'acts';
/** A second word is a tab's own. */
type Cell = Kind | `${Kind} ${string}`;

export interface Column<T> {
  title: string;
  cell: Cell;
  value(entry: T): unknown;
}

interface Table<T> {
  columns: readonly Column<T>[];
  entries: readonly T[];
  keyOf(entry: T): unknown;
  /** Of the table, beside what every table has. */
  shape?: string;
  /** Of a row, such as `acc-row-nonvalid`. */
  rowClass?(entry: T): string;
  /** The whole row opens it, with Enter too. */
  open?(entry: T): unknown;
  /** What a press on the row does, for the mouse that rests on it. */
  hint?(entry: T): string;
  foot?: TemplateResult;
}

export function table<T>({
  columns,
  entries,
  keyOf,
  shape = 'acc-cards',
  rowClass = () => '',
  open,
  hint,
  foot,
}: Table<T>): TemplateResult {
  return html`<div class="table-scroll"><table class="acc-table ${shape}">
    <thead><tr>${columns.map(({ title, cell }) => (title ? html`<th class=${cell === 'acts' ? cell : nothing}>${title}</th>` : html`<td></td>`))}</tr></thead>
    <tbody>${repeat(
      entries,
      keyOf,
      (entry) => html`<tr
        class="${open ? 'acc-clickable-row' : ''} ${rowClass(entry)}"
        tabindex=${open ? 0 : nothing}
        title=${hint ? hint(entry) : nothing}
        @click=${open && (() => open(entry))}
        @keydown=${
          open &&
          ((event: KeyboardEvent) => {
            if (event.key === 'Enter' && event.target === event.currentTarget) open(entry);
          })
        }
      >${columns.map((column) => cellOf(column, column.value(entry)))}</tr>`,
    )}${foot ?? nothing}</tbody>
  </table></div>`;
}

/** On a phone a cell with nothing in it falls away. */
function cellOf<T>({ title, cell }: Column<T>, content: unknown): TemplateResult {
  return html`<td class="${cell} ${content === '—' ? 'nil' : ''}" data-label=${title}>${content}</td>`;
}

/** A name from outside: it stands at the right and wraps, whatever its letters. */
export function party(name: unknown): TemplateResult {
  return html`<span class="acc-party" dir="auto">${name}</span>`;
}
