import { PIECE, VAT } from './goods';

/** A sale as the accountant knows it; its goods tell it apart wherever it goes. */
export interface Sale {
  goods: string;
  /** That stand sold by now: none once it was called off. */
  pieces: number;
}

/** A document on the portal, as anybody can read it there; in pounds without VAT. */
export interface Paper {
  goods: string;
  net: number;
  month: string;
}

/** What a month comes to, in pounds. */
interface Month {
  sales: number;
  outputVat: number;
  purchases: number;
  inputVat: number;
  profit: number;
}

/** Knows what was sold and bought, and nothing of the extension. */
export class Accountant {
  readonly sales: Sale[] = [];
  /** Without the portal. */
  private readonly soldOnPaper: Omit<Paper, 'goods'>[] = [];
  private readonly bought: Omit<Paper, 'goods'>[] = [];
  /** For what comes without an invoice. */
  private readonly paid: Omit<Paper, 'goods'>[] = [];

  sells(pieces: number): Sale {
    const sale = { goods: `Goods ${this.sales.length + 1}`, pieces };
    this.sales.push(sale);
    return sale;
  }

  sellsOnPaper(month: string, pieces: number): void {
    this.soldOnPaper.push({ month, net: pieces * PIECE });
  }

  buys(month: string, pieces: number): void {
    this.bought.push({ month, net: pieces * PIECE });
  }

  pays(month: string, net: number): void {
    this.paid.push({ month, net });
  }

  piecesOf(goods: string): number {
    return this.sales.find((sale) => sale.goods === goods)?.pieces ?? 0;
  }

  /** What is wrong with what stands on the portal. */
  objections(declared: readonly Paper[]): string[] {
    return this.sales.flatMap(({ goods, pieces }) => {
      const sum = sumOf(declared.filter((paper) => paper.goods === goods));
      const right = pieces * PIECE;
      return sum === right ? [] : `${goods}: sold for ${right}, and ${sum} is declared`;
    });
  }

  /** What is wrong with a month in the books; sales count where they were declared. */
  corrections(month: string, declared: readonly Paper[], found: Month): string[] {
    const inMonth = (trade: { month: string }) => trade.month === month;
    const sales = sumOf([...declared, ...this.soldOnPaper].filter(inMonth));
    const purchases = sumOf(this.bought.filter(inMonth));
    const profit = sales - purchases - sumOf(this.paid.filter(inMonth));
    const right: Month = { sales, outputVat: vatOf(sales), purchases, inputVat: vatOf(purchases), profit };
    return (Object.keys(right) as (keyof Month)[])
      .filter((name) => found[name] !== right[name])
      .map((name) => `${month}: ${name} are ${found[name]} in the books, and ${right[name]} is right`);
  }
}

const sumOf = (trades: readonly { net: number }[]) => trades.reduce((sum, { net }) => sum + net, 0);
const vatOf = (net: number) => Math.round(net * VAT * 100) / 100;
