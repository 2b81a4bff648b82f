import { readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { build } from 'esbuild';
import { TAX_PORTAL } from '../../../src/shared/settings';
import { IDENTITY_LOOK, LoginPage } from '../login-page';
import { type Answer, hostOf, html, redirect, type System, type WorldRequest } from '../system';
import { type PortalDocument, waitingDocuments } from './documents';
import { ArchivedDocuments } from './gateway/archived-documents';
import { TaxGateway } from './gateway/gateway';
import { ItemCodes } from './gateway/item-codes';
import { SentReceipts } from './gateway/receipts';
import { SentDocuments } from './gateway/sent-documents';
import { submissionRoutes } from './gateway/submissions';
import { Taxpayers } from './gateway/taxpayer';
import { loginScript, newLogin, type PortalLogin } from './login';

const PAGE = 'tests/world/tax-portal/page';
const PAGE_FILES: Record<string, string> = { '/portal.js': 'text/javascript', '/portal.css': 'text/css' };
const DATA = '/portal-data/';

/** The tax authority's e-invoicing portal: one page application that signs documents in the browser. */
export class TaxPortal implements System {
  readonly hosts = [hostOf(TAX_PORTAL.origin)];
  /** The documents that wait for a signature on the page itself. */
  documents: PortalDocument[] = waitingDocuments(4);
  /** Null once logged out. A page learns of a change when it loads. */
  login: PortalLogin | null = newLogin();
  /** Where whoever is not logged in is sent: a page of its own, or the one on the identity host. */
  loginAddress = '/login';
  readonly identity = new LoginPage([hostOf(TAX_PORTAL.identityOrigin)], {
    ...IDENTITY_LOOK,
    enter: () => `${TAX_PORTAL.origin}${DATA}login`,
  });
  /** The gateway that the page names for its calls. */
  namedGateway: string = TAX_PORTAL.gatewayOrigin;

  readonly sent = new SentDocuments();
  readonly taxpayers = new Taxpayers();
  readonly itemCodes = new ItemCodes();
  readonly receipts = new SentReceipts();
  readonly past = new ArchivedDocuments();
  readonly gateway = new TaxGateway(
    () => this.login,
    [
      ...this.sent.routes,
      // Those of the past answer that the lists of receipts are closed.
      ...this.receipts.routes,
      ...this.past.routes,
      ...submissionRoutes(this.sent),
      ...this.taxpayers.routes,
      ...this.itemCodes.routes,
    ],
  );
  private files: Promise<Map<string, string>> | undefined;

  async answer({ method, path, json }: WorldRequest): Promise<Answer | undefined> {
    if (path in PAGE_FILES) {
      this.files ??= builtPage();
      return { headers: { 'Content-Type': PAGE_FILES[path]! }, body: (await this.files).get(path) };
    }
    if (path === `${DATA}documents`) return { body: this.documents };
    if (path === `${DATA}sent`) return { body: this.sent.look() };
    if (path === `${DATA}signatures` && method === 'POST')
      return { body: this.take(json as { id: string; signature: string }[]) };
    if (path === `${DATA}login`) this.login = newLogin();
    if (path === `${DATA}logout`) this.login = null;
    if (path.startsWith(DATA)) return redirect('/');
    if (/\.\w+$/.test(path)) return undefined;
    if (!this.login && path !== '/login') return redirect(this.loginAddress);
    // Every other address is a view of the page application.
    const page = readFileSync(join(PAGE, 'portal.html'), 'utf8');
    return html(page.replace('<body>', () => `<body>${loginScript(this.login, this.namedGateway)}`));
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
}

/** The page's script and style by their path. */
async function builtPage(): Promise<Map<string, string>> {
  const { outputFiles } = await build({
    entryPoints: [join(PAGE, 'portal.ts')],
    outdir: '/',
    bundle: true,
    write: false,
    charset: 'utf8',
    loader: { '.woff2': 'dataurl', '.woff': 'empty' },
  });
  return new Map(outputFiles.map(({ path, text }) => [`/${basename(path)}`, text]));
}
