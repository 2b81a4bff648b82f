import type { Answer, WorldRequest } from '../system';
import { drawReturnScreen, type ReturnRows, type Screen } from './return-screen';
import type { FiledReturn } from './tax-account';

/** The VAT return that is open at the portal: its screen, and what was saved of it. */
export class ReturnForm {
  screen: Screen = {
    drawsAfterMs: 0,
    loadsAfterMs: 0,
    purchasesAfterMs: 0,
    loadingShownBy: 'nothing',
    repeats: [],
    drops: {},
    taxes: {},
    submitText: 'تقديم',
    firstId: 208,
    savesBy: 'request',
  };
  saved: ReturnRows = { sales: [], purchases: [] };
  /** Of which month it is. */
  period = '2026-03';
  saves = 0;
  /** Must stay 0: only the owner submits. */
  submissions = 0;

  script(service: string): string {
    const given = [this.screen, this.saved, service].map((value) => JSON.stringify(value)).join();
    return `const route = () => {
        if (location.hash === '#/Form/VTF1') (${drawReturnScreen})(${given});
      };
      addEventListener('hashchange', route);
      route();`;
  }

  /** What was saved of it, as it stands among the taxpayer's returns. */
  drafts(): FiledReturn[] {
    if (this.saved.sales.length + this.saved.purchases.length === 0) return [];
    const known = { bundleId: 'DRAFT', type: 'VTF1', status: 'مسودة', receivedAt: null } as const;
    return [{ ...known, period: this.period, figures: null }];
  }

  answer({ method, path, text }: WorldRequest): Answer | undefined {
    if (path.endsWith('/SubmitReturn')) this.submissions++;
    const isBatch = path.endsWith('/$batch');
    if (!isBatch && (method !== 'PUT' || !path.includes('/FormBundles('))) return undefined;
    this.saves++;
    this.saved = JSON.parse(/\{.*\}/s.exec(text)![0]) as ReturnRows;
    if (!isBatch) return { status: 204 };
    return { status: 202, body: '--part\r\n\r\nHTTP/1.1 204 No Content\r\n\r\n\r\n--part--' };
  }
}
