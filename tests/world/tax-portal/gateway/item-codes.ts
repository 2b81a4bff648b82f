/*
 * Keeps a taxpayer's item codes in memory and answers the portal's calls about them. A POST or PUT
 * adds a request as Submitted; `decide` then settles it, and approval also puts the code among
 * those in use. The lists are paged by one shared helper. Published codes are kept apart, and
 * requests and decisions don't touch them.
 */
import type { Answer } from '../../system';
import type { Route } from './gateway';

interface CodeRequest {
  itemCode: string;
  codeNamePrimaryLang: string;
  codeNameSecondaryLang: string;
  parentItemCode: string;
  status: 'Submitted' | 'Approved' | 'Rejected';
  rejectReason: string;
  requestCreationDateTimeUtc: string;
}

interface Code {
  codeLookupValue: string;
  codeTypeNamePrimaryLang: string;
  codeNamePrimaryLang: string;
  codeNameSecondaryLang: string;
  parentCodeLookupValue: string;
  active: boolean;
}

const EGS_TYPE = { codeTypeID: 9, codeTypeNamePrimaryLang: 'EGS' };

/** The item codes of the logged-in taxpayer: those in use, and what he asked the authority for. */
export class ItemCodes {
  /**
   * Public and replaceable: the routes read these lists at the time of each call, not when they
   * are set up.
   */
  codes: Code[] = [];
  requests: CodeRequest[] = [];
  /** What is published for everybody. */
  published: Code[] = [
    ownCode('10007582', 'Computer and Technology Services', 'خدمات الكمبيوتر', {
      codeTypeNamePrimaryLang: 'GS1',
    }),
  ];

  /** The authority decides on a request. */
  decide(itemCode: string, status: 'Approved' | 'Rejected', rejectReason = ''): void {
    // Deciding on a code that was never requested throws, so a mistyped code in a test shows at
    // once.
    const request = this.requests.find((one) => one.itemCode === itemCode);
    if (!request) throw new Error(`Nobody asked for ${itemCode}`);
    // Changes the entry in place, so the next listing of requests shows the new status and reason.
    Object.assign(request, { status, rejectReason });
    if (status === 'Approved')
      this.codes.push(ownCode(itemCode, request.codeNamePrimaryLang, request.codeNameSecondaryLang));
  }

  readonly routes: readonly Route[] = [
    { method: 'GET', path: /^codetypes\/hierarchy$/, answer: () => ({ body: { result: [EGS_TYPE] } }) },
    { method: 'GET', path: /^codetypes\/codes\/my$/, answer: ({ query }) => page(this.codes, query) },
    {
      method: 'GET',
      path: /^codetypes\/requests\/my$/,
      // Without a `Status` in the query, requests of every status are listed.
      answer: ({ query }) => {
        const { Status } = query;
        return page(
          this.requests.filter(({ status }) => !Status || status === Status),
          query,
        );
      },
    },
    {
      method: 'POST',
      path: /^codetypes\/requests\/codes$/,
      // Only the first item of the body is taken.
      answer: ({ json }) => this.take((json as { items: Record<string, string>[] }).items[0]!),
    },
    {
      method: 'PUT',
      path: /^codetypes\/requests\/codeusages$/,
      // Shares `take` with the call above, so a code pending or approved through one is refused by
      // the other.
      answer: ({ json }) => this.take((json as { items: Record<string, string>[] }).items[0]!),
    },
    {
      method: 'GET',
      path: /^codetypes\/(?:EGS|GS1)\/codes$/,
      // Matches any part of the code: "0075" finds 10007582, and a query without a value finds
      // everything published.
      answer: ({ query }) =>
        page(
          this.published.filter(({ codeLookupValue }) =>
            codeLookupValue.includes(query.CodeLookupValue ?? ''),
          ),
          query,
        ),
    },
    {
      method: 'GET',
      path: /^codetypes\/GS1\/codes\/(\w+)$/,
      // Needs the whole code, unlike the search: "0075" gets a 404 here.
      answer: (_request, [code]) => {
        const found = this.published.find(({ codeLookupValue }) => codeLookupValue === code);
        return found ? { body: found } : { status: 404 };
      },
    },
  ];

  /** A code is given once; what was refused may be asked for again. */
  private take({ itemCode = '', codeName = '', codeNameAr = '', parentCode = '' }): Answer {
    // A refusal isn't an HTTP error: it comes back in `failedItems` with no status set, so a
    // caller has to look into the body.
    const isTaken = this.requests.some((one) => one.itemCode === itemCode && one.status !== 'Rejected');
    if (isTaken)
      return { body: { failedItems: [{ itemCode, errors: [`Code ${itemCode} already exists`] }] } };
    // A rejected request stays in the list beside its new one. The creation time is UTC but loses
    // its "Z", so a reader must supply the zone itself; JavaScript would parse such a text as
    // local time.
    this.requests.push({
      itemCode,
      codeNamePrimaryLang: codeName,
      codeNameSecondaryLang: codeNameAr,
      parentItemCode: parentCode,
      status: 'Submitted',
      rejectReason: '',
      requestCreationDateTimeUtc: new Date().toISOString().replace('Z', ''),
    });
    return { body: { passedItems: [{ itemCode }] } };
  }
}

/**
 * `changes` is spread last and so overrides the defaults, as the published code does with its GS1
 * type.
 */
export function ownCode(code: string, english: string, arabic: string, changes: Partial<Code> = {}): Code {
  return {
    codeLookupValue: code,
    codeTypeNamePrimaryLang: 'EGS',
    codeNamePrimaryLang: english,
    codeNameSecondaryLang: arabic,
    parentCodeLookupValue: '10007582',
    active: true,
    ...changes,
  };
}

/**
 * Pages count from 1. With 25 entries, `Ps` 10 and `Pn` 3 the slice starts at 20 and holds the
 * last 5, and `totalPages` is 3.
 */
function page(entries: readonly unknown[], query: Record<string, string | undefined>): Answer {
  const size = Number(query.Ps);
  const start = (Number(query.Pn) - 1) * size;
  // No entries at all give a 204 without a body, while a page beyond the end of a filled list
  // gives an empty `result`.
  if (!entries.length) return { status: 204 };
  const totalPages = Math.ceil(entries.length / size);
  return { body: { result: entries.slice(start, start + size), metadata: { totalPages } } };
}
