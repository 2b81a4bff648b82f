import { asText } from '../../shared/text';
import type { ExporterDocument } from '../document/exporter-document';
import { summarizeDocMetrics } from '../document/metrics';
import { firstText } from '../document/reading';

/** The document's number, or one made of its place in the list. */
export function numberOf(doc: ExporterDocument, position: number): string {
  return firstText(doc.internalId, doc.invoiceNumber, `doc-${position}`);
}

/** One page with what the document comes to, in a font that every viewer has and that knows Latin only. */
export function buildSinglePdfBytes(doc: ExporterDocument, position: number): Uint8Array<ArrayBuffer> {
  const { net, vat, t4, total, subTypes } = summarizeDocMetrics(doc);
  const type = pdfAscii(firstText(doc.typeName, doc.documentType, 'i'));
  const status = pdfAscii(firstText(doc.status, 'Valid'));
  const date = pdfAscii(firstText(doc.dateTimeIssued, doc.dateIssued));
  const lines = [
    `Invoice: ${pdfAscii(numberOf(doc, position))}  Type: ${type}  Status: ${status}`,
    `Date: ${date}`,
    `Issuer RIN: ${pdfAscii(doc.issuerId)}  Receiver ID: ${pdfAscii(doc.receiverId)}`,
    `Net: ${net}  VAT: ${vat}  T4: ${t4}  Total: ${total}`,
    `Tax SubTypes: ${pdfAscii(subTypes || 'N/A')}`,
  ];
  const [first, ...others] = lines.map((line) => `(${line}) Tj\n`);
  const page = [
    'BT\n/F1 14 Tf\n50 780 Td\n(Quorvalen ETA Invoice Summary) Tj\n/F1 10 Tf\n',
    `0 -24 Td\n${first}`,
    ...others.map((line) => `0 -16 Td\n${line}`),
    'ET\n',
  ].join('');
  return new TextEncoder().encode(pdfFile(page));
}

/** What PDF text in this font can hold; brackets would end it. */
function pdfAscii(value: unknown): string {
  return asText(value)
    .replace(/[^ -~]/g, '?')
    .replace(/[\\()]/g, '\\$&');
}

/** A file with one A4 page. All of it is ASCII, so characters count as bytes. */
function pdfFile(page: string): string {
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Resources << /Font << /F1 4 0 R >> >> /Contents 5 0 R >>',
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>',
    `<< /Length ${page.length} >>\nstream\n${page}endstream`,
  ];
  let file = '%PDF-1.4\n%Quorvalen\n';
  let table = `xref\n0 ${objects.length + 1}\n${pad10(0)} 65535 f \n`;
  objects.forEach((object, index) => {
    table += `${pad10(file.length)} 00000 n \n`;
    file += `${index + 1} 0 obj\n${object}\nendobj\n`;
  });
  const trailer = `trailer\n<< /Size ${objects.length + 1} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF\n`;
  return file + table + trailer;
}

function pad10(offset: number): string {
  return String(offset).padStart(10, '0');
}
