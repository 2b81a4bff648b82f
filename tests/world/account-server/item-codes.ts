import type { Answer, WorldRequest } from '../system';
import type { InvoiceQueue } from './invoice-queue';

type Fields = Record<string, unknown>;
interface ReadCode {
  code: string;
  active: boolean | null;
}

/** What the account server does with item codes: the default code of its invoices, and the map of product codes. */
export class ItemCodeDesk {
  /** The owner's product codes that invoices wait for. */
  unmapped: { external_code: string; name: string; invoices: number; channels: string[] }[] = [];
  mapped: Fields[] = [];

  constructor(private readonly invoices: InvoiceQueue) {}

  /** The codes read on the portal: the first active one completes the invoices that came without. */
  scan(codes: readonly ReadCode[]): Answer {
    const picked = codes.find(({ active }) => active !== false) ?? null;
    const waiting = this.invoices.items.filter(({ problems }) => problems.includes('ITEM_CODE_MISSING'));
    for (const item of picked ? waiting : [])
      item.problems = item.problems.filter((problem) => problem !== 'ITEM_CODE_MISSING');
    return {
      body: {
        ok: true,
        state: picked ? 'picked' : 'none',
        picked,
        patched: picked ? waiting.length : 0,
        registered_count: codes.length,
      },
    };
  }

  /** The map of the owner's product codes, read and written by the Connect screens. */
  map({ method, json }: Pick<WorldRequest, 'method' | 'json'>): Answer {
    const { unmapped, mapped } = this;
    if (method === 'GET')
      return {
        body: { ok: true, unmapped, mapped, counts: { unmapped: unmapped.length, mapped: mapped.length } },
      };
    const link = json as Fields;
    if (!/^[\w-]{3,}$/.test(String(link.egs_code)))
      return { status: 422, body: { ok: false, error: 'EGS_CODE_INVALID' } };
    const waiting = unmapped.find(({ external_code }) => external_code === link.external_code);
    this.unmapped = unmapped.filter((one) => one !== waiting);
    this.mapped = [...mapped.filter(({ external_code }) => external_code !== link.external_code), link];
    return { body: { ok: true, reevaluated: waiting?.invoices ?? 0 } };
  }
}
