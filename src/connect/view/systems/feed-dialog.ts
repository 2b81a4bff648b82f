import { type Fields, fieldsOf } from '../../../shared/records';
import { asText } from '../../../shared/text';
import { closeDialog, dialog, openDialog } from '../../../shared/view/dialog';
import { keepingFocus } from '../../../shared/view/keep-focus';
import { html, type TemplateResult } from '../../../shared/view/render';
import { errorText } from '../../error-texts';
import { kindMeta } from '../../systems';
import { call } from '../call';
import { requestStorePermission } from '../flows/host-access';
import { disconnectConn, findConn, liveSummary, startSync } from '../flows/saved-connection';
import { formControls } from '../form-controls';
import { say } from '../message-line';

const ID = 'cx-feed-dialog';
const EMPTY = { url: '', token: '' };

/** Connects a small program of the owner's that serves his invoices as JSON: its address, and its key if it has one. */
export function createFeedDialog(repaint: () => void): { open(): void; template(): TemplateResult } {
  let conn: Fields | null = null;
  let form = { ...EMPTY };
  let error = '';
  let isBusy = false;
  const tell = (text: string) => {
    error = text;
    repaint();
  };

  async function save(event: Event): Promise<void> {
    event.preventDefault();
    error = '';
    if (!(await requestStorePermission(form.url, tell))) return;
    isBusy = true;
    repaint();
    const params = {
      kind: 'json_local',
      url: form.url.trim(),
      ...(form.token && { token: form.token.trim() }),
    };
    const tested = await call('test', params);
    const reply = !tested.ok ? tested : await call('connect', params);
    isBusy = false;
    if (!reply.ok) return tell(errorText(reply));
    closeDialog(ID);
    await startSync(reply.body);
  }

  const { text, secret } = formControls(() => form, repaint);
  return {
    open() {
      conn = findConn('json_local');
      form = { ...EMPTY, url: asText(fieldsOf(liveSummary(conn)).url) };
      error = '';
      repaint();
      openDialog(ID);
    },
    template: () =>
      dialog({
        id: ID,
        title: kindMeta('json_local').name,
        body: html`<form id="cx-feed-form" class="feed-form" novalidate @submit=${keepingFocus(save)}>
          ${text('url', 'cx-feed-url', 'رابط البرنامج', {
            type: 'url',
            placeholder: 'http://127.0.0.1:8080/invoices',
            note: {
              id: 'cx-feed-url-hint',
              text: 'على الجهاز ده ممكن يبدأ بـ http، وأي عنوان تاني لازم https.',
            },
          })}
          ${secret('token', 'cx-feed-token', 'مفتاح الدخول (لو البرنامج بيطلبه)')}
          <p class="flow-error" role="alert" ?hidden=${!error}>${error}</p>
        </form>`,
        actions: html`<button type="submit" form="cx-feed-form" class="primary" ?disabled=${isBusy}>
            ${isBusy ? 'بنختبر الاتصال…' : 'اختبر واحفظ'}
          </button>
          <button
            type="button"
            ?hidden=${!liveSummary(conn)}
            @click=${() => {
              closeDialog(ID);
              void disconnectConn(conn, say);
            }}
          >افصل الربط</button>`,
      }),
  };
}
