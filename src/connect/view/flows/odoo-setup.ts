import { type Fields, fieldsOf } from '../../../shared/records';
import { asText } from '../../../shared/text';
import type { Tone } from '../../../shared/tone';
import { errorText } from '../../error-texts';
import type { ConnectReply } from '../../messages';
import { formatNum } from '../../times';
import { call, isCustomerLocal } from '../call';
import { loadList } from '../connections';
import { requestStorePermission } from './host-access';
import { disconnectConn, findConn, liveSummary, showStateOf, startSync } from './saved-connection';

const EMPTY = {
  url: '',
  db: '',
  user: '',
  key: '',
  since: '',
  /** Empty for the main company, "id" for the one with the number below. */
  company: '',
  companyId: '',
  credit: true,
  refcode: true,
};

/** What the owner enters to connect an Odoo server, and what came of it. */
export class OdooSetup {
  form = { ...EMPTY };
  /** The owner typed into a text field since the form was filled. */
  isTyped = false;
  busy: 'test' | 'save' | null = null;
  result: { text: string; tone: Tone } | null = null;
  error = '';
  private conn: Fields | null = null;
  /** The worker reads the server itself for an account that keeps its invoices on the device. */
  isLocal: boolean = false;

  constructor(private readonly paint: () => void) {}

  /** The saved settings, while the connection stands. */
  get live(): Fields | null {
    return liveSummary(this.conn);
  }

  async fill(): Promise<void> {
    this.isLocal = await isCustomerLocal();
    this.conn = findConn('odoo');
    const { url, db, since, include_credit_notes, codes_from_internal_ref } = fieldsOf(this.live);
    const companyId = Number(fieldsOf(this.conn?.summary).company_id) || 0;
    this.form = {
      ...EMPTY,
      url: asText(url),
      db: asText(db),
      since: asText(since),
      company: companyId ? 'id' : '',
      companyId: companyId ? String(companyId) : '',
      credit: include_credit_notes !== false,
      refcode: codes_from_internal_ref !== false,
    };
    Object.assign(this, { isTyped: false, busy: null, result: null, error: '' });
    showStateOf('odoo', this.conn);
    this.paint();
  }

  async test(): Promise<void> {
    if (!(await this.begin('test'))) return;
    this.result = null;
    this.paint();
    const isUntouched = this.live !== null && !this.form.key && !this.isTyped;
    const reply = await (isUntouched ? this.testSaved() : this.testForm());
    this.busy = null;
    if (reply.ok) {
      const info = infoText(fieldsOf(fieldsOf(reply.body).info));
      const saved = isUntouched ? '' : ' وبيانات الدخول اتحفظت';
      this.result = { text: `الاتصال شغّال${saved}${info && ` · ${info}`}`, tone: 'ok' };
      if (!isUntouched) await this.takeSaved();
    } else this.result = { text: errorText(reply), tone: 'bad' };
    this.paint();
  }

  async save(): Promise<void> {
    if (!(await this.begin('save'))) return;
    this.paint();
    const reply = await call('connect', this.payload());
    if (reply.ok) {
      this.form.key = '';
      await startSync(reply.body);
    } else this.error = errorText(reply);
    this.busy = null;
    this.paint();
  }

  disconnect(): Promise<void> {
    return disconnectConn(this.conn, this.tell);
  }

  private readonly tell = (text: string) => {
    this.error = text;
    this.paint();
  };

  /** The browser's question for access comes first: it wants the click itself. */
  private async begin(step: 'test' | 'save'): Promise<boolean> {
    this.error = '';
    if (this.isLocal && !(await requestStorePermission(this.form.url, this.tell, 'Odoo'))) return false;
    this.busy = step;
    return true;
  }

  private testSaved(): Promise<ConnectReply> {
    return call('test', { id: this.conn?.id, ...(this.isLocal && { kind: 'odoo' }) });
  }

  /** The account server tests what it is to save; on the device only what was tested is saved. */
  private async testForm(): Promise<ConnectReply> {
    const tested = this.isLocal ? await call('test', this.payload()) : null;
    if (tested && !tested.ok) return tested;
    return call('connect', { ...this.payload(), ...(this.isLocal && { unfinished: true }) });
  }

  private async takeSaved(): Promise<void> {
    this.form.key = '';
    this.isTyped = false;
    await loadList(true);
    this.conn = findConn('odoo');
    showStateOf('odoo', this.conn);
  }

  /** What is left out stays as it is saved. */
  private payload(): Fields {
    const { url, db, key, company, companyId, credit, refcode } = this.form;
    const user = this.form.user.trim();
    const since = this.form.since.trim();
    return {
      kind: 'odoo',
      url: url.trim(),
      db: db.trim(),
      ...((user || !this.live) && { user }),
      ...(key && { api_key: key }),
      ...(since && { since }),
      company_id: company === 'id' ? Math.max(0, Number.parseInt(companyId, 10) || 0) : 0,
      include_credit_notes: credit,
      codes_from_internal_ref: refcode,
    };
  }
}

/** What a test found out about the server. */
function infoText({ version, found_last_30_days: found }: Fields): string {
  const parts = [
    version ? `Odoo ${asText(version)}` : '',
    typeof found === 'number' ? `فواتير المبيعات المعتمدة في آخر 30 يوم: ${formatNum(found)}` : '',
  ];
  return parts.filter(Boolean).join(' · ');
}
