import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { buildSync } from 'esbuild';
import { TAX_PORTAL } from '../../../src/shared/settings';
import { type Answer, hostOf, html, type System, type WorldRequest } from '../system';
import { type PortalDocument, waitingDocuments } from './documents';

const PAGE = 'tests/world/tax-portal/page';
const DATA = '/portal-data/';

/** The tax authority's e-invoicing portal: one page application that signs documents in the browser. */
export class TaxPortal implements System {
  readonly hosts = [hostOf(TAX_PORTAL.origin)];
  documents: PortalDocument[] = waitingDocuments(6);
  private script = '';

  answer({ method, path, json }: WorldRequest): Answer | undefined {
    if (path === '/portal.css')
      return { headers: { 'Content-Type': 'text/css' }, body: readFileSync(join(PAGE, 'portal.css')) };
    if (path === '/portal.js')
      return { headers: { 'Content-Type': 'text/javascript' }, body: this.pageScript() };
    if (path === `${DATA}documents`) return { body: this.documents };
    if (path === `${DATA}signatures` && method === 'POST')
      return { body: this.take(json as { id: string; signature: string }[]) };
    if (/\.\w+$/.test(path)) return undefined;
    // Every other address is a view of the page application.
    return html(readFileSync(join(PAGE, 'portal.html'), 'utf8'));
  }

  /** Accepts a signature only for the document that it was made for, as the authority does. */
  private take(signed: readonly { id: string; signature: string }[]): { id: string; accepted: boolean }[] {
    return signed.map(({ id, signature }) => {
      const document = this.documents.find((one) => one.id === id);
      const accepted =
        document !== undefined &&
        Buffer.from(signature, 'base64').includes(Buffer.from(document.hash, 'base64'));
      if (accepted) Object.assign(document, { status: 'signed', signature });
      return { id, accepted };
    });
  }

  private pageScript(): string {
    this.script ||= buildSync({
      entryPoints: [join(PAGE, 'portal.ts')],
      bundle: true,
      write: false,
      charset: 'utf8',
    }).outputFiles[0]!.text;
    return this.script;
  }
}
