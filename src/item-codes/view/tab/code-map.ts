import { errorText } from '../../../connect/error-texts';
import { call } from '../../../connect/view/call';
import { loadList } from '../../../connect/view/connections';
import { setCodesCount } from '../../../connect/view/frame';
import { say } from '../../../connect/view/message-line';
import { connectChoices, keepChoices } from '../../../navigation/view/router';
import { counted, INVOICES } from '../../../shared/arabic-count';
import { fieldsOf, numberOf } from '../../../shared/records';
import { send } from '../../../shared/view/send';
import { searchTwice } from '../../folded-search';
import { type CodesModel, codesView, type MapFilter, searchedText } from '../../map-rows';
import { codeKey } from '../../portal-code';

const ROWS_A_TIME = 50;

/** What the owner's product code is linked to. */
interface CodeLink {
  external_code: string;
  egs_code: string;
  unit_type: string;
  tax_type: string;
  tax_subtype: string;
  description: string;
}

/** The owner's product codes as last read, and what of them is in sight. */
export class CodeMap {
  /** Null before the first answer, and after a failed one. */
  map: unknown = null;
  error: string = '';
  filter: MapFilter = 'unmapped';
  search = '';
  limit = ROWS_A_TIME;
  /** What the last saved link came to. */
  saved = '';
  private focus: readonly string[] = [];
  private lastLoad = 0;

  constructor(private readonly paint: () => void) {}

  /** Takes up the choices of the last visit. */
  restore(): void {
    const choices = connectChoices();
    if (choices) Object.assign(this, { filter: choices.codesFilter, search: choices.codesQ });
  }

  /** The owner comes for these codes. */
  showFirst(codes: readonly string[]): void {
    this.focus = codes.filter(Boolean);
    Object.assign(this, { filter: 'unmapped', search: '', limit: ROWS_A_TIME, saved: '' });
    keepChoices({ codesFilter: 'unmapped', codesQ: '' });
  }

  look(changed: { filter?: MapFilter; search?: string }): void {
    Object.assign(this, changed, { limit: ROWS_A_TIME });
    keepChoices({ codesFilter: this.filter, codesQ: this.search });
    this.paint();
  }

  showMore(): void {
    this.limit += ROWS_A_TIME;
    this.paint();
  }

  get view(): CodesModel {
    const find = (search: string) => codesView(this.map, this.filter, search, this.focus);
    const found = find(this.search);
    const rows = searchTwice(
      this.search,
      (search) => (search === this.search ? found : find(search)).rows,
      ({ row }) => searchedText(row),
    );
    return { ...found, rows: [...rows] };
  }

  async load(): Promise<void> {
    const load = ++this.lastLoad;
    const reply = await call('item_map_get');
    // Answers may cross, and an older one knows less.
    if (load !== this.lastLoad) return;
    this.error = reply.ok ? '' : errorText(reply);
    this.map = reply.ok ? reply.body : null;
    say(this.error);
    if (reply.ok) setCodesCount(fieldsOf(fieldsOf(reply.body).counts).unmapped);
    this.paint();
  }

  /** Gives why it failed; empty once the link is kept. */
  async link(link: CodeLink): Promise<string> {
    const reply = await call('item_map_set', link);
    if (!reply.ok) return errorText(reply);
    const updated = numberOf(fieldsOf(reply.body).reevaluated);
    this.saved = `اتربط ${link.external_code}${updated === null ? '' : ` · اتحدّثت ${counted(updated, INVOICES)} مستنية`}`;
    this.focus = this.focus.filter((code) => codeKey(code) !== codeKey(link.external_code));
    void send('q-sync');
    await this.load();
    void loadList(true);
    return '';
  }
}
