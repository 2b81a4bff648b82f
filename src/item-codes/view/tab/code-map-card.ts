/*
 * Draws the owner's product codes with a filter and a search, each row as a form to link it or as
 * a line showing its link. The rows and counts come from the CodeMap's view, which also holds
 * filter, search and limit; what belongs to a single row, such as an open form or a failed try, is
 * kept here by `external_code` and so outlives a repaint. Saving runs through `codes.link`, which
 * reads the map again before it answers, and the row then leaves the list or closes.
 */
import { repeat } from 'lit-html/directives/repeat.js';
import { isItemCode } from '../../../documents/catalog/item-codes';
import { counted, INVOICES } from '../../../shared/arabic-count';
import { type Choice, choiceField } from '../../../shared/choice';
import { cardHead } from '../../../shared/view/card';
import { pill } from '../../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { ROW_PILLS } from '../../item-code-news';
import { TAXES, UNITS } from '../../map-choices';
import { type CodesModel, channelText, type ListedRow, type MapFilter, type MapRow } from '../../map-rows';
import { codeKey } from '../../portal-code';
import type { PortalRow } from '../../portal-rows';
import type { CodeMap } from './code-map';
import type { CodesState } from './codes-state';
import type { NewCode } from './new-code';
import './code-map.css';

/**
 * The inputs of the row forms name this id in `list`, and the datalist carries it; the two must
 * match or the suggestions vanish.
 */
const OWN_CODES = 'cx-own-codes';
/**
 * Each key serves twice: as the filter given to `codes.look` and as the index into `counts`.
 */
const FILTERS: readonly [MapFilter, string][] = [
  ['unmapped', 'محتاج ربط'],
  ['mapped', 'مربوط'],
  ['all', 'الكل'],
];

/** Links the product codes of the owner's systems to item codes, each once. */
export function createCodeMapCard(codes: CodeMap, state: CodesState, newCode: NewCode) {
  const { paint } = state;
  /** Linked codes whose link is being changed, and what the last try to save a code came to. */
  const opened = new Set<string>();
  // A product without an entry hasn't been tried yet; `form` then falls back on its default of not
  // saving and no error.
  const tries = new Map<string, { saving: boolean; error: string }>();
  /** The owner's codes on the portal, and by product the strange one that he was asked about. */
  let own: readonly PortalRow[] = [];
  // Holds the very text that was questioned, not just a mark, so that a different strange code
  // raises the question again.
  const questioned = new Map<string, string>();

  const save = async (event: SubmitEvent, row: MapRow) => {
    event.preventDefault();
    const { external_code } = row;
    // A second submit while the first is under way is dropped, so the same link isn't sent twice.
    if (tries.get(external_code)?.saving) return;
    // Taken before the first `await`: the browser resets `currentTarget` once the event has been
    // dispatched.
    const form = event.currentTarget as HTMLFormElement;
    // The fields aren't mirrored in any state, so what was typed is read from the form at submit.
    // A missing field gives an empty string.
    const typed = (name: string) => String(new FormData(form).get(name) ?? '').trim();
    const egs_code = typed('egs_code');
    const tell = (saving: boolean, error = '') => {
      tries.set(external_code, { saving, error });
      paint();
    };
    if (!egs_code) return tell(false, 'اكتب كود EGS الأول.');
    // With no portal codes at hand there is nothing to compare with, so no code counts as strange.
    // Codes are compared by `codeKey`, not letter by letter.
    const isStrange = own.length > 0 && !own.some(({ code }) => codeKey(code) === codeKey(egs_code));
    // The question is asked once per product and code. The first submit of a strange code stores
    // it and stops; the same code submitted again finds itself in `questioned` and goes through;
    // another strange code is stopped anew. Text that `isItemCode` doesn't accept skips the
    // question and goes straight to `codes.link`.
    if (isStrange && isItemCode(egs_code) && questioned.get(external_code) !== egs_code) {
      questioned.set(external_code, egs_code);
      return tell(
        false,
        'الكود ده مش من أكوادك المسجّلة على البوابة. راجعه، ولو متأكد منه اضغط «ربط الصنف» تاني.',
      );
    }
    tell(true);
    // The select carries both parts in one value: 'T1|V009' splits into T1 and V009. The defaults
    // step in only for a part that is absent.
    const [tax_type = 'T1', tax_subtype = 'V009'] = typed('tax').split('|');
    // Resolves with an empty string on success and with the reason otherwise. On success the map
    // has already been asked for again by then.
    const error = await codes.link({
      external_code,
      egs_code,
      unit_type: typed('unit') || 'EA',
      tax_type,
      tax_subtype,
      description: row.name || row.description,
    });
    // Ends the saving state in both cases. After a failure the form stays open with the reason
    // under it.
    tell(false, error);
    if (error) return;
    // A linked row under change stays a form as long as it is in `opened`, also through the paints
    // before this one; hence another paint after the delete.
    opened.delete(external_code);
    paint();
    // The row has left, or closed: the keyboard goes on with the next one.
    document.querySelector<HTMLElement>('#cx-codes-list input, #cx-codes-q')?.focus();
  };

  const register = (row: MapRow) => {
    // `begin` isn't waited for. The subtab is shown before the focus moves, because the search
    // field sits in a panel that is hidden until then, and a hidden input can't take the focus.
    void newCode.begin(row);
    state.show('manual');
    document.getElementById('cx-gpc-search')?.focus();
  };

  const row = ({ kind, row: code, focus }: ListedRow) => {
    // An unlinked row has its form open at all times; a linked one opens only through its edit
    // button.
    const isOpen = kind === 'unmapped' || opened.has(code.external_code);
    const open = () => {
      opened.add(code.external_code);
      paint();
    };
    // `nothing` leaves the `data-focus` attribute out altogether. The tab looks for the first row
    // that has it, so an empty value would match, too.
    return html`<li data-code=${code.external_code} data-focus=${focus ? '1' : nothing}>
      ${head(kind, code, channelText(code))}
      ${
        isOpen
          ? form(
              code,
              tries.get(code.external_code),
              (event) => save(event, code),
              () => register(code),
            )
          : link(code, open)
      }
    </li>`;
  };

  return ({ rows, counts }: CodesModel, portalCodes: readonly PortalRow[]): TemplateResult => {
    // Kept for `save`, which runs long after the drawing and checks the typed code against the
    // portal codes last shown.
    own = portalCodes;
    return html`<section class="card" aria-labelledby="cx-map-title">
      ${cardHead({
        title: html`<span id="cx-map-title">أصناف نظامك وأكوادها</span>`,
        note: html`<span id="cx-codes-saved" role="status">${codes.saved}</span>`,
      })}
      <div class="card-body codes-stack">
        <div class="codes-map-bar">
          <div
            id="cx-codes-filters"
            class="segments"
            role="group"
            aria-label="أصناف نظامك"
            ?hidden=${codes.map === null}
          >
            ${FILTERS.map(
              ([key, text]) => html`<button
                type="button"
                data-key=${key}
                aria-pressed=${key === codes.filter}
                @click=${() => codes.look({ filter: key })}
              ><bdi>${counts[key]}</bdi> ${text}</button>`,
            )}
          </div>
          <input
            type="search"
            id="cx-codes-q"
            aria-label="دوّر على صنف أو SKU مربوط من نظامك"
            placeholder="دوّر على صنف أو SKU مربوط من نظامك"
            .value=${codes.search}
            @input=${(event: Event) => codes.look({ search: (event.target as HTMLInputElement).value })}
          />
        </div>
        ${codes.map === null ? notRead(codes, paint) : list()} ${ownCodes(portalCodes)}
      </div>
    </section>`;

    function list(): TemplateResult {
      if (!rows.length) {
        // An empty list under the 'unmapped' filter may only mean that the search found nothing;
        // the count tells whether the work is really done.
        const isDone = codes.filter === 'unmapped' && counts.unmapped === 0;
        return html`<p class="codes-none">${isDone ? 'كل أصنافك مربوطة. مفيش حاجة مستنية.' : 'مفيش نتايج.'}</p>`;
      }
      // Of 120 rows with a limit of 50, 70 remain; one press of the button raises the limit to 100
      // and leaves 20.
      const rest = rows.length - codes.limit;
      // The key ties the form in the page to its product, so half-typed text moves along with its
      // row. With the kind in the key, a product that changes from unlinked to linked gets fresh
      // elements instead of the old form.
      return html`<ul id="cx-codes-list" class="codes-map">
          ${repeat(rows.slice(0, codes.limit), (one) => `${one.kind} ${one.row.external_code}`, row)}
        </ul>
        ${
          rest > 0
            ? html`<button type="button" id="cx-codes-more" class="quiet" @click=${() => codes.showMore()}>عرض الباقي (${rest})</button>`
            : nothing
        }`;
    }
  };
}

/** The owner picks among his approved codes by name; nobody knows them by heart. */
function ownCodes(portalCodes: readonly PortalRow[]): TemplateResult {
  // Only codes with the tone 'ok' are suggested; any other code can still be typed by hand.
  const approved = portalCodes.filter(({ tone }) => tone === 'ok');
  return html`<datalist id=${OWN_CODES}>
    ${approved.map(({ code, name }) => html`<option value=${code}>${name}</option>`)}
  </datalist>`;
}

function notRead(codes: CodeMap, paint: () => void): TemplateResult {
  // No map and no error means that the first answer is still on its way.
  if (!codes.error) return html`<p class="codes-none">جاري التحميل…</p>`;
  // The error is cleared and painted first, so the loading text replaces it while the new request
  // runs.
  const again = () => {
    codes.error = '';
    paint();
    void codes.load();
  };
  return html`<div class="codes-none">
    <p>${codes.error}</p>
    <button type="button" id="cx-codes-retry" @click=${again}>جرّب تاني</button>
  </div>`;
}

/**
 * The title falls back from name to description to the bare code. Channels and waiting invoices
 * are told only for unlinked products.
 */
function head(
  kind: ListedRow['kind'],
  { external_code, name, description, invoices, portal_status }: MapRow,
  channels: string,
) {
  return html`<div class="codes-map-head">
    <b>${name || description || external_code}</b>
    <small>
      ${kind === 'unmapped' && channels ? html`من <bdi>${channels}</bdi> · ` : nothing}<bdi>${external_code}</bdi>
      ${kind === 'unmapped' && invoices ? html` · ${counted(invoices, INVOICES)} مستنية في الطابور` : nothing}
    </small>
    ${stateOf(kind, portal_status)}
  </div>`;
}

/**
 * For a linked product, any status other than 'submitted' or 'rejected', an empty one included,
 * shows as linked.
 */
function stateOf(kind: ListedRow['kind'], portalStatus: string): TemplateResult {
  if (kind === 'unmapped') return pill('محتاج ربط', 'wait');
  // Invoices go out with a code only once the authority has approved it.
  if (portalStatus === 'submitted') return pill(ROW_PILLS.pending.text, 'wait');
  if (portalStatus === 'rejected') return pill(ROW_PILLS.rejected.text, 'bad');
  return pill('مربوط', 'ok');
}

function link({ egs_code, unit_type, tax_type, tax_subtype }: MapRow, open: () => void): TemplateResult {
  return html`<div class="codes-map-link">
    <bdi class="codes-number" dir="ltr">${egs_code || '—'}</bdi>
    <bdi>${unit_type}</bdi>
    <bdi>${[tax_type, tax_subtype].filter(Boolean).join(' · ')}</bdi>
    <button type="button" class="quiet small" @click=${open}>تعديل</button>
  </div>`;
}

function form(
  { egs_code, unit_type, tax_type, tax_subtype }: MapRow,
  { saving, error } = { saving: false, error: '' },
  save: (event: SubmitEvent) => unknown,
  register: () => void,
): TemplateResult {
  // The pair is taken over only when both parts are known; half a pair falls back to T1|V009 as a
  // whole. The value has the same form that `save` splits again.
  const tax = tax_type && tax_subtype ? `${tax_type}|${tax_subtype}` : 'T1|V009';
  return html`<form class="codes-map-form" @submit=${save}>
    <label>
      كود EGS
      <input
        name="egs_code"
        dir="ltr"
        autocomplete="off"
        list=${OWN_CODES}
        placeholder="EG-123456789-1001"
        value=${egs_code}
        aria-invalid=${error ? 'true' : 'false'}
      />
    </label>
    ${choice('الوحدة', 'unit', UNITS, unit_type || 'EA')} ${choice('الضريبة', 'tax', TAXES, tax)}
    <button ?disabled=${saving}>ربط الصنف</button>
    ${
      egs_code
        ? nothing
        : html`<button type="button" class="as-link" data-action="register" @click=${register}>مالوش كود لسه؟ سجّله على البوابة</button>`
    }
    <p class="note" data-tone="bad" role="alert" ?hidden=${!error}>${error}</p>
  </form>`;
}

function choice(label: string, name: string, known: readonly Choice[], current: string): TemplateResult {
  // The current value goes in with a readable text of its own, 'T1|V009' becoming 'T1 · V009'. The
  // option equal to it is the one selected.
  const { choices } = choiceField(known, { value: current, text: current.replace('|', ' · ') });
  return html`<label>
    ${label}
    <select name=${name}>
      ${choices.map(
        ({ value, text }) => html`<option value=${value} ?selected=${value === current}>${text}</option>`,
      )}
    </select>
  </label>`;
}
