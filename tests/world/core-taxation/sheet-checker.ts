/**
 * Stands in for the core-taxation portal where it takes the sheets of a VAT return. Its rules are written
 * from what the portal is known to refuse, without the product's code; the real portal was never asked.
 */

export type Side = 'sales' | 'purchases';
type Cell = string | number;

/**
 * The second row of a sheet must hold these keys in this order. The positions read in rowFaults
 * follow it: 16 text columns up to PMU, then 8 amounts from UNITP on.
 */
const KEYS: Record<Side, string> = {
  sales:
    'DOC_TYP_S TAX_TYP TYP_SCH INVNUM CUST_NAME CUST_REG_NO CUST_FILE_NO ADDRESS ID PHONE DOC_TIN_NUM PROD_NAME PROD_CODE STAT_TYPE_S COMM_TYPE_S PMU UNITP TAX_CAT QOP TAMMOUNT DISC NET_AMM TAX_VAL TOTAL',
  purchases:
    'DOC_TYP_P TAX_TYP TYP_SCH INVNUM CUST_NAME CUST_REG_NO CUST_FILE_NO ADDRESS ID PHONE DOC_TIN_NUM PROD_NAME PROD_CODE STAT_TYPE_P COMM_TYPE_P PMU UNITP TAX_CAT QOP TAMMOUNT DISC NET_AMM TAX_VAL TOTAL',
};
/** Type of document, of statement and of commodity. */
const CODES: Record<Side, [string[], string[], string[]]> = {
  sales: [
    ['1', '2', '3', '5', '6', '7', '8'],
    ['3', '4', '5'],
    ['1', '2', '5', '7', '16', '19', '33'],
  ],
  purchases: [
    ['1', '2', '3', '4'],
    ['1', '2', '5'],
    ['3', '4', '5', '7'],
  ],
};

/** Why the portal would refuse the workbook; nothing when it takes it. */
export function refusals(side: Side, workbook: Uint8Array): string[] {
  // Titles come first, then keys. The defaults let a sheet without rows be refused for its headers
  // instead of throwing.
  const [titles = [], keys = [], ...rows] = readSheet(workbook);
  const found: string[] = [];
  if (titles.length !== 24 || keys.join(' ') !== KEYS[side]) found.push('headers');
  const seen = new Set<string>();
  rows.forEach((row, index) => {
    // Data begins in the third row, so index 0 is reported as row 3.
    const refuse = (reason: string) => found.push(`row ${index + 3}: ${reason}`);
    for (const reason of rowFaults(side, row)) refuse(reason);
    // A repeat has the same document type, number and commodity type, so one invoice may fill
    // several rows if their commodity types differ.
    const key = [row[0], row[3], row[14]].join('|');
    if (seen.has(key)) refuse('repeated');
    seen.add(key);
  });
  return found;
}

function rowFaults(side: Side, row: Cell[]): string[] {
  const texts = row.slice(0, 16);
  const amounts = row.slice(16);
  // Each of these three checks returns at once, since the casts and positions below hold only for
  // 24 cells, texts first and numbers after. Zero passes as an amount.
  if (row.length !== 24) return ['columns'];
  if (texts.some((cell) => typeof cell !== 'string')) return ['a text is a number'];
  if (amounts.some((cell) => typeof cell !== 'number' || cell < 0)) return ['an amount is none'];

  const [type, , , number, name, registration, , address, , , date, product] = texts as string[];
  const [gross, rate, , , discount, net, tax, total] = amounts as number[];
  // A purchase of type 4 needs no registration number, and its document number may hold more than
  // digits.
  const isPermit = side === 'purchases' && type === '4';
  const needsRegistration = side === 'purchases' ? !isPermit : type === '1';
  const codes = [texts[0], texts[13], texts[14]] as string[];
  // Sums are compared in whole piastres, because 0.1 + 0.2 is not 0.3 in floating point while 10 +
  // 20 is 30. Net plus tax must match the total exactly; gross less discount may miss the net by
  // one piastre.
  const piastres = (amount: number) => Math.round(amount * 100);
  const faults: Record<string, boolean> = {
    'a comma or quote': (texts as string[]).some((text) => /[,،;"'\n]/.test(text)),
    'an unknown code': codes.some((code, index) => !CODES[side][index]!.includes(code)),
    number: !number || number.length > 25 || (side === 'purchases' && !isPermit && !/^\d+$/.test(number)),
    'name or product': !name || !product,
    registration: needsRegistration ? !/^\d{9}$/.test(registration!) : !/^(\d{9})?$/.test(registration!),
    address: !address || address.length > 55,
    date: !/^(0[1-9]|[12]\d|3[01])\.(0[1-9]|1[0-2])\.20\d\d$/.test(date!),
    total: piastres(net!) + piastres(tax!) !== piastres(total!),
    discount: Math.abs(piastres(gross!) - piastres(discount!) - piastres(net!)) > 1,
    'tax without a rate': (tax! > 0 && rate === 0) || (rate! > 0 && tax === 0),
  };
  return Object.keys(faults).filter((fault) => faults[fault]);
}

/** The cells of a workbook's first sheet, texts and numbers told apart. */
export function readSheet(workbook: Uint8Array): Cell[][] {
  const xml = storedFile(Buffer.from(workbook), 'xl/worksheets/sheet1.xml');
  // The group left undefined tells a text from a number. A cell of neither form is skipped, which
  // leaves its row short.
  return [...xml.matchAll(/<row [^>]*>(.*?)<\/row>/gs)].map(([, row]) =>
    [
      ...row!.matchAll(/<c [^>]*?(?:t="inlineStr"[^>]*><is><t[^>]*>(.*?)<\/t><\/is>|><v>(.*?)<\/v>)<\/c>/gs),
    ].map(([, text, number]) => (number === undefined ? plain(text!) : Number(number))),
  );
}

function plain(xml: string): string {
  const names: Record<string, string> = { lt: '<', gt: '>', quot: '"', apos: "'", amp: '&' };
  // A single pass keeps an escaped escape right: &amp;lt; becomes &lt; and is not decoded again.
  return xml.replace(/&(\w+);/g, (_, name) => names[name]!);
}

/** A file of an archive whose files are not compressed. */
function storedFile(archive: Buffer, wanted: string): string {
  let at = 0;
  // Walks the local headers from the front: 30 fixed bytes, the name, then the content, whose
  // stored size leads to the next header. The first other signature ends the walk.
  while (archive.readUInt32LE(at) === 0x04034b50) {
    const start = at + 30 + archive.readUInt16LE(at + 26);
    const name = archive.toString('utf8', at + 30, start);
    at = start + archive.readUInt32LE(at + 18);
    if (name === wanted) return archive.toString('utf8', start, at);
  }
  throw new Error(`no ${wanted} in the workbook`);
}
