/*
 * Answers the application's OData requests out of one taxpayer's account. A request meets the
 * overrides first; after them a GET is split into set, key and list and served as a paged list, a
 * single entity or a PDF, while other methods go to the writer handed to the constructor. Account
 * and drafts are fetched anew for each request, so a change to them shows in the next answer. The
 * functions below the class turn account records into rows, with dates as /Date(ms)/ and piastres
 * as text in pounds.
 */
import { CORE_TAX_PORTAL } from '../../../src/shared/settings';
import type { Answer, WorldRequest } from '../system';
import { FORMS, formDataOf } from './form-data';
import { smallPdf } from './small-pdf';
import { daysOf, type FiledReturn, RETURN_TYPES, type TaxAccount } from './tax-account';

type Row = Record<string, unknown>;
/** Gives the answer in the portal's place; undefined leaves the request to the portal. */
type Override = (request: WorldRequest) => Answer | undefined | Promise<Answer | undefined>;

/**
 * Serves twice: to tell which requests belong here, and to cut the service off a path so that only
 * set, key and list remain.
 */
const SERVICES =
  /^\/sap\/opu\/odata\/sap\/(ERP_FMCA_MC_SRV|ZGW_SEARCHHELPS_MCF_SRV|ZGW_SUBSCRIPTION_SPRINT3_SRV)\//;

/** The lists and entities that the core-taxation application reads, of the taxpayer who is logged in. */
export class PortalData {
  private readonly overrides: { path: RegExp; answer: Override }[] = [];
  /** How many rows of a list it gives at once; the rest lies behind the list's `__next`. */
  pageSize = Number.POSITIVE_INFINITY;

  /**
   * Functions instead of values, so that a test can replace the account or the form after this
   * object was made.
   */
  constructor(
    private readonly account: () => TaxAccount,
    /** What is written rather than read. */
    private readonly write: (request: WorldRequest) => Answer | undefined = () => undefined,
    private readonly drafts: () => FiledReturn[] = () => [],
  ) {}

  /** Makes requests of a path answer something else, until the returned function is called. */
  override(path: RegExp, answer: Answer | Override): () => void {
    const override = { path, answer: typeof answer === 'function' ? answer : () => answer };
    // The newest goes in front, so it wins over an older one for the same path.
    this.overrides.unshift(override);
    return () => void this.overrides.splice(this.overrides.indexOf(override), 1);
  }

  /** Breaks answers of a path off in their middle, until the returned function is called. */
  cutOff(path: RegExp): () => void {
    return this.override(path, (request) => {
      // Asks own() directly, since answer() would meet this same override again and never end.
      const whole = JSON.stringify(this.own(request).body);
      return { body: whole.slice(0, whole.length / 2) };
    });
  }

  owns({ path }: WorldRequest): boolean {
    return SERVICES.test(path);
  }

  async answer(request: WorldRequest): Promise<Answer> {
    for (const { path, answer } of this.overrides) {
      // An override that gives undefined passes the request on to the next older one, and at last
      // to the portal's own data.
      const answered = path.test(request.path) && (await answer(request));
      if (answered) return answered;
    }
    // A write that the writer doesn't know gets 405.
    return request.method === 'GET' ? this.own(request) : (this.write(request) ?? { status: 405 });
  }

  private own({ path, query }: WorldRequest): Answer {
    const account = this.account();
    // "Accounts('7')/Invoices" gives set "Accounts", id "7" and list "Invoices";
    // "FormBundles('5')" leaves the list empty. A path that doesn't fit leaves all three empty and
    // ends in a 404.
    const [, set = '', id = '', list = ''] =
      /^([A-Za-z]+)(?:\('(.*?)'\))?(?:\/(.+))?$/.exec(decodeURIComponent(path.replace(SERVICES, ''))) ?? [];
    // Lists are only given under the account's own id, so asking for another taxpayer's fails.
    if (set === 'Accounts' && list && id !== account.accountId) return { status: 404 };
    // Functions, so that only the list asked for is built.
    const lists: Record<string, () => Row[]> = {
      Accounts: () => [{ AccountID: account.accountId, FullName: account.name }],
      ContractObjects: () => account.registrations.map(contractObject),
      // Drafts stand before the filed returns.
      FormBundles: () => [...this.drafts(), ...account.returns].map(formBundle),
      FilingObligations: () => account.obligations.map(filingObligation),
      AccountAlerts: () =>
        account.notices.map((notice) => ({
          AlertID: notice.id,
          AlertSeverityID: notice.severity,
          Subject: notice.title,
          CreatedDate: dateOf(notice.date),
        })),
      TRMNotificationSet: () => [],
      Correspondences: () => account.letters.map(letter),
      ContractAccounts: () => contractAccounts(account),
      Invoices: () => account.movements.map(movement),
      PaymentDocuments: () => [],
      FormBundleTypes: () => {
        // The type is read out of the filter's text; without one, or with an unknown type, the
        // list is empty.
        const type = /FormBundleTypeID eq '(\w+)'/.exec(query.$filter ?? '')?.[1];
        return FORMS[type as FiledReturn['type']] ?? [];
      },
    };
    const found = lists[list || set];
    // A set without a key is itself a list, but with a key and nothing behind it a single entity
    // is meant, although the name is in the table too.
    if (found && (list || !id)) return { body: { d: this.page(found(), path, query) } };
    const entity = this.entity(set, id, query);
    // A PDF goes out as bare bytes, without the "d" that wraps the other answers.
    if (Buffer.isBuffer(entity)) return { headers: { 'Content-Type': 'application/pdf' }, body: entity };
    return entity ? { body: { d: entity } } : { status: 404 };
  }

  private page(rows: Row[], path: string, query: WorldRequest['query']) {
    // With a pageSize of 2 and 5 rows, the first answer holds rows 0 and 1 and points to
    // $skiptoken=2, the next points to 4, and the last has one row and no __next.
    const start = Number(query.$skiptoken ?? 0);
    const end = start + this.pageSize;
    const results = rows.slice(start, end);
    if (end >= rows.length) return { results };
    // The other parameters are carried along, so a filter still holds on the following pages.
    const rest = new URLSearchParams({ ...query, $skiptoken: String(end) });
    return { results, __next: `${CORE_TAX_PORTAL.origin}${path}?${rest}` };
  }

  private entity(set: string, id: string, query: WorldRequest['query']): Row | Buffer | undefined {
    const account = this.account();
    // Looks among the filed returns only; drafts appear in the list but can't be opened from here.
    const bundle = (wanted: string) => account.returns.find(({ bundleId }) => bundleId === wanted);
    switch (set) {
      case 'TaxpayerProfileSet':
        return { Taxpayer: account.accountId, Tin: account.tin, RegionDesc: account.office };
      case 'TINSet':
        return { Tin: account.tin, BpNo: account.accountId, SubscInd: account.subscribed ? '1' : '0' };
      case 'GetFormData': {
        // The id arrives as an OData text, in single quotes, which have to go before it is
        // compared.
        const filed = bundle((query.FormBundleID ?? '').replaceAll("'", ''));
        return filed && { FormData: formDataOf(filed) };
      }
      case 'FormBundles': {
        const filed = bundle(id);
        return filed && formBundle(filed);
      }
      case 'Correspondences': {
        const found = account.letters.find((one) => one.id === id);
        // Only the single letter carries its file, in base64; the rows of the list do without.
        return found && { ...letter(found), MediaResource: smallPdf(`Letter ${id}`).toString('base64') };
      }
      case 'FormPDFSet':
        return bundle(id) && smallPdf(`Return ${id}`);
      default:
        return undefined;
    }
  }
}

/**
 * A day without a time is read as midnight UTC: "2026-03-01" becomes /Date(1772323200000)/ in
 * whatever time zone this runs.
 */
const dateOf = (day: string) => `/Date(${Date.parse(day)})/`;
/**
 * Unlike the amounts in a return's form data, these have their minus in front.
 */
const pounds = (piastres: number) => (piastres / 100).toFixed(2);

function periodOf(period: string): Row {
  // Such a period goes out as it is, without the start and end dates.
  if (period.startsWith('#')) return { PeriodID: period };
  const [year = '', part = ''] = period.split('-');
  const short = year.slice(2);
  // "2026-03" becomes "0326", "2026-Q1" becomes "26Q1", and "2026" stays as it is.
  const PeriodID = part.startsWith('Q') ? short + part : part ? part + short : year;
  const [first, last] = daysOf(period);
  return { PeriodID, Period: { PeriodID, StartDate: dateOf(first), EndDate: dateOf(last) } };
}

function contractObject({ id, tax, from, until }: TaxAccount['registrations'][number]): Row {
  const facts = [
    { FactCategoryDescription: 'تاريخ بدء الالتزام', Value: from },
    { FactCategoryDescription: 'تاريخ نهاية الالتزام', Value: until ?? '31.12.9999' },
  ];
  return { ContractObjectID: id, Description: tax, ContractObjectFacts: { results: facts } };
}

function formBundle({ bundleId, type, period, status, receivedAt }: FiledReturn): Row {
  const { name, revenue, tax } = RETURN_TYPES[type];
  return {
    FormBundleID: bundleId,
    StatusID: '',
    StatusText: status,
    FormBundleTypeID: type,
    FormBundleTypeDescription: name,
    FormProcess: 'TAX_RETURN',
    RevenueType: revenue,
    RevenueTypeDescription: tax,
    ReceiptDate: receivedAt && dateOf(receivedAt),
    ...periodOf(period),
  };
}

function filingObligation({ id, type, period, due, metBy }: TaxAccount['obligations'][number]): Row {
  // ZR01 gets its name here instead of from RETURN_TYPES, and no tax.
  const known = type === 'ZR01' ? { name: 'البطاقة الضريبية سارية حتى', tax: '' } : RETURN_TYPES[type];
  return {
    FilingObligationID: id,
    Fbtype: type,
    DescForm: known.name,
    RevenueTypeDescription: known.tax,
    DueDate: dateOf(due),
    FormBundleSubmitted: metBy ?? '',
    ...periodOf(period),
  };
}

function letter({ id, title, date }: TaxAccount['letters'][number]): Row {
  return { DocumentID: id, Description: title, CreatedDate: dateOf(date), MimeType: 'PDF' };
}

const ACCOUNTS: Record<string, string> = { VAT: 'الضريبة على القيمة المضافة', CIT: 'ضريبة الدخل' };

function contractAccounts({ movements, balances }: TaxAccount): Row[] {
  return Object.entries(ACCOUNTS).map(([id, Description]) => {
    // Without a stated balance, the debits are what remains open of this account's movements:
    // 10000 and 2500 piastres give "125.00".
    const debits = movements
      .filter(({ account }) => account === id)
      .reduce((sum, { remaining }) => sum + remaining, 0);
    // An account that is listed with an empty balance differs from one that isn't listed: the
    // first is sent without a balance, the second gets the sum.
    const balance = id in balances ? balances[id] : { debits, credits: 0 };
    // Credits may be given with either sign, as only their size is taken off: debits of 12500 and
    // credits of -5000 leave "75.00".
    const ContractAccountBalance = balance && {
      CurrentBalance: pounds(balance.debits - Math.abs(balance.credits)),
      OpenDebits: pounds(balance.debits),
      OpenCredits: pounds(balance.credits),
      OpenCollectable: pounds(balance.debits),
      Currency: 'EGP',
    };
    return { ContractAccountID: id, Description, ContractAccountBalance };
  });
}

/**
 * What was paid is worked out: 10000 with 2500 remaining gives "75.00". If more remains than the
 * amount, it is held at 0.
 */
function movement({ id, account, date, due, amount, remaining }: TaxAccount['movements'][number]): Row {
  return {
    InvoiceID: id,
    ContractAccountID: account,
    InvoiceDate: dateOf(date),
    DueDate: dateOf(due),
    AmountDue: pounds(amount),
    AmountPaid: pounds(Math.max(amount - remaining, 0)),
    AmountRemaining: pounds(remaining),
    Currency: 'EGP',
  };
}
