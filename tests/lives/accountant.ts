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
  /** Of a credit note: the goods of the invoice that it names. */
  from?: string | undefined;
}

/** What a month comes to, in pounds. */
interface Month {
  sales: number;
  outputVat: number;
  purchases: number;
  inputVat: number;
  wages: number;
  profit: number;
}

/** Knows what was sold and bought, and nothing of the extension. */
export class Accountant {
  readonly sales: Sale[] = [];
  /** What no invoice of his computers is for. */
  private readonly soldElsewhere: Omit<Paper, 'goods'>[] = [];
  private readonly bought: Omit<Paper, 'goods'>[] = [];
  /** For what comes without an invoice. */
  private readonly paid: Omit<Paper, 'goods'>[] = [];
  /** What each employee gets, from which month on. */
  private readonly wages: Record<string, Record<string, number>> = {};

  sells(pieces: number): Sale {
    const sale = { goods: `Goods ${this.sales.length + 1}`, pieces };
    this.sales.push(sale);
    return sale;
  }

  sellsElsewhere(month: string, pieces: number): void {
    this.soldElsewhere.push({ month, net: pieces * PIECE });
  }

  buys(month: string, pieces: number): void {
    this.bought.push({ month, net: pieces * PIECE });
  }

  pays(month: string, net: number): void {
    this.paid.push({ month, net });
  }

  paysMonthly(name: string, from: string, amount: number): void {
    this.wages[name] = { ...this.wages[name], [from]: amount };
  }

  /** Where that was decided already. */
  payFrom(name: string, month: string): number | undefined {
    return this.wages[name]?.[month];
  }

  private wagesIn(month: string): number {
    const payOf = (pay: Record<string, number>) => {
      const begun = Object.keys(pay).filter((from) => from <= month);
      return pay[begun.sort((one, other) => one.localeCompare(other)).at(-1) ?? ''] ?? 0;
    };
    return Object.values(this.wages).reduce((sum, pay) => sum + payOf(pay), 0);
  }

  piecesOf(goods: string): number {
    return this.sales.find((sale) => sale.goods === goods)?.pieces ?? 0;
  }

  /** What is wrong with what stands on the portal. */
  objections(declared: readonly Paper[]): string[] {
    const sums = this.sales.flatMap(({ goods, pieces }) => {
      const sum = sumOf(declared.filter((paper) => paper.goods === goods));
      const right = pieces * PIECE;
      return sum === right ? [] : `${goods}: sold for ${right}, and ${sum} is declared`;
    });
    const strange = declared.filter(({ goods, from = goods }) => from !== goods);
    return [
      ...sums,
      ...strange.map(({ goods, from }) => `${goods} are given back from an invoice of ${from}`),
    ];
  }

  /** What is wrong with a month in the books; sales count where they were declared. */
  corrections(month: string, declared: readonly Paper[], found: Month): string[] {
    const inMonth = (trade: { month: string }) => trade.month === month;
    const sales = sumOf([...declared, ...this.soldElsewhere].filter(inMonth));
    const purchases = sumOf(this.bought.filter(inMonth));
    const wages = this.wagesIn(month);
    const profit = sales - purchases - sumOf(this.paid.filter(inMonth)) - wages;
    const vat = { outputVat: vatOf(sales), inputVat: vatOf(purchases) };
    const right: Month = { sales, purchases, ...vat, wages, profit };
    return (Object.keys(right) as (keyof Month)[])
      .filter((name) => found[name] !== right[name])
      .map((name) => `${month}: ${name} are ${found[name]} in the books, and ${right[name]} is right`);
  }
}

const sumOf = (trades: readonly { net: number }[]) => trades.reduce((sum, { net }) => sum + net, 0);
const vatOf = (net: number) => Math.round(net * VAT * 100) / 100;
