import { html, render, type TemplateResult } from 'lit-html';
import { sentView } from './sent-view';
import { change, onChange, openedDocument, portal, toSign } from './state';
import { documentView, listView, loginView, plainView } from './views';
import './portal.css';

/** What a signing program finds on the page: the list to sign, and where the signatures go. */
const offered = window as unknown as {
  dataHashToBeSignedList: string;
  componentCallback(signaturesJson: string): void;
};

function view(): TemplateResult {
  if (location.pathname === '/login') return loginView();
  const opened = openedDocument();
  if (opened) return documentView(opened);
  if (location.pathname === '/codeusages')
    return plainView('أكواد الأصناف', html`<p>الأكواد المسجّلة للمنشأة تظهر هنا بعد اعتمادها.</p>`);
  return location.pathname === '/documents' ? sentView() : listView();
}

function paint(): void {
  offered.dataHashToBeSignedList = JSON.stringify(toSign().map(({ hash, data }) => ({ hash, data })));
  render(view(), document.body);
}

offered.componentCallback = (signaturesJson) => void submit(JSON.parse(signaturesJson));

async function submit(signatures: readonly { signature: string }[]): Promise<void> {
  const signed = signatures.map(({ signature }, index) => ({ id: portal.pressed[index], signature }));
  const reply = await fetch('/portal-data/signatures', { method: 'POST', body: JSON.stringify(signed) });
  const results = (await reply.json()) as { id: string; accepted: boolean }[];
  const refused = results.filter(({ accepted }) => !accepted).length;
  change({
    documents: await readDocuments(),
    notice: refused
      ? `رُفضت توقيعات لا تطابق مستنداتها: ${refused} من ${results.length}`
      : `تم توقيع المستندات وتسجيلها: ${results.length}`,
  });
}

const read = async (name: 'documents' | 'sent') => (await fetch(`/portal-data/${name}`)).json();
const readDocuments = () => read('documents');

onChange(paint);
addEventListener('popstate', paint);
paint();
void readDocuments().then((documents) => change({ documents }));
void read('sent').then((sent) => change({ sent }));
