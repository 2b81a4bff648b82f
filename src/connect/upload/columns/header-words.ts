/** The words of a header, alike for all its spellings: "* Invoice_No:" and "invoice no", "الكميّة" and "كميه". */
export function headerWords(header: string): string[] {
  return (
    header
      // "InvoiceNumber" is how databases name their columns.
      .replace(/(?<=[a-z])(?=[A-Z])/g, ' ')
      .toLowerCase()
      .replace(/[\u064B-\u0652\u0640]/g, '')
      .replace(/ة/g, 'ه')
      .replace(/[أإآ]/g, 'ا')
      .replace(/ى/g, 'ي')
      // "Invoice lines/Quantity" is how Odoo names a column of its lines.
      .replace(/^(?:(?:invoice|order) lines?\/|line ?item (?=\S))/, '')
      .replace(/^(?:bill(?:ed)?|sold)[ _-]to(?![a-z])/, 'customer')
      .replace(/\+ */g, ' with ')
      .replace(/(?<!\p{L})ض\.? ?ق\.? ?م(?!\p{L})/u, 'ضريبه')
      .split(/[\s_*:.%٪#()/-]+/)
      .map((word) => word.replace(/^ال(?=..)/, ''))
      .filter(Boolean)
  );
}
