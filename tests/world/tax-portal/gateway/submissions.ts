import { createHash, randomUUID } from 'node:crypto';
import type { Route } from './gateway';
import { type SentDocuments, sentDocument } from './sent-documents';
import { signedText } from './signed-text';

type Document = Parameters<typeof signedText>[0] & {
  internalID: string;
  dateTimeIssued: string;
  documentType: string;
  references?: readonly string[];
  issuer: { id: string };
  receiver: { id?: string; name: string };
  totalAmount: number;
};
type Signed = Document & { signatures: readonly { signatureType: string; value: string }[] };

const digestOf = (text: string) => createHash('sha256').update(text).digest();

/** A credit or debit note names its invoices by the portal's own ids. */
function refersToValid(sent: SentDocuments, { documentType, references = [] }: Document): boolean {
  if (documentType.endsWith('i')) return true;
  const isValid = (uuid: string) => sent.all.some((one) => one.uuid === uuid && one.status === 'Valid');
  return references.length > 0 && references.every(isValid);
}

/** The way of an invoice onto the portal: first what is to be signed, then the signed document. */
export function submissionRoutes(sent: SentDocuments): readonly Route[] {
  return [
    {
      method: 'PUT',
      path: /^pipeline\/validations\/documents\/pipeline\/processors\/getsignabledata$/,
      answer: ({ headers, json }) => {
        const { documents } = json as { documents: unknown[] };
        const isText = documents.every((document) => typeof document === 'string');
        if (!isText || headers['content-type'] !== 'application/json-patch+json') return { status: 400 };
        const result = (documents as string[]).map((document) => {
          const text = signedText(JSON.parse(document));
          return {
            signableDataBase64: Buffer.from(text).toString('base64'),
            shA256: digestOf(text).toString('base64'),
          };
        });
        return { body: { result } };
      },
    },
    {
      method: 'POST',
      path: /^documentsubmissions\/ui$/,
      answer: ({ json }) => {
        const { submission } = json as { submission: { documents: Signed[] } };
        const submissionId = randomUUID();
        const acceptedDocuments: object[] = [];
        const rejectedDocuments: object[] = [];
        for (const { signatures, ...document } of submission.documents) {
          const internalId = document.internalID;
          const signature = signatures[0]?.value ?? '';
          const text = signedText(document as Document);
          const faults = [
            !Buffer.from(signature, 'base64').includes(digestOf(text)) && 'Invalid signature',
            Date.parse(document.dateTimeIssued) > Date.now() && 'Issued in the future',
            !refersToValid(sent, document as Document) && 'A referenced document is not valid',
          ].filter(Boolean);
          if (faults.length > 0) {
            rejectedDocuments.push({ internalId, error: { message: faults.join() } });
            continue;
          }
          const taken = sentDocument(internalId, {
            status: sent.verdict,
            submissionUUID: submissionId,
            issuerId: document.issuer.id,
            dateTimeIssued: document.dateTimeIssued,
            typeName: document.documentType,
            buyer: document.receiver.name,
            buyerId: document.receiver.id ?? '',
            total: document.totalAmount,
            signature,
            signedText: text,
            document: JSON.stringify(document),
          });
          sent.all.push(taken);
          acceptedDocuments.push({ uuid: taken.uuid, longId: taken.longId, internalId });
        }
        return { status: 202, body: { submissionId, acceptedDocuments, rejectedDocuments } };
      },
    },
  ];
}
