/*
 * Keeps the state of an upload and leads it from the chosen file to invoices in the queue. The
 * state is replaced only through `change`, which also draws the region again. `take` has the file
 * read and moves on to the second step, `commit` sends the chosen mapping, and `finish` keeps the
 * report and notes the upload among the recent ones. The panel has to be installed before it is
 * opened, as nothing is drawn without a region.
 */
import { ownRecord } from '../../../company/own-records';
import { navigate } from '../../../navigation/view/router';
import { type Fields, fieldsOf, listOf } from '../../../shared/records';
import { asText } from '../../../shared/text';
import { downloadCsv } from '../../../shared/view/download';
import { html, nothing, show, type TemplateResult } from '../../../shared/view/render';
import { send } from '../../../shared/view/send';
import { errorText } from '../../error-texts';
import type { ConnectReply } from '../../messages';
import { reportStats } from '../../upload/mapping-view';
import { KEY_CONNECT_UPLOADS, rememberUpload } from '../../upload/recent';
import { call } from '../call';
import { loadList } from '../connections';
import type { Panel } from '../panel';
import { base64Of, fileFault } from './file-input';
import { mappingStep } from './mapping-step';
import { pickStep } from './pick-step';
import { reviewStep } from './review-step';
import { stepper } from './stepper';
import { freshUpload, previewed, type UploadActions, type UploadState } from './upload-state';
import './upload.css';

/** A file of sales becomes invoices in three steps: pick it, match its columns, look it over and add it. */
export function createUploadTab(): Panel {
  let region: HTMLElement | null = null;
  let state = freshUpload();

  const change = (next: Partial<UploadState>) => {
    // Compared before the state is replaced. A result counts as well, since the third step then
    // swaps its content under the same number.
    const isOther = (next.step !== undefined && next.step !== state.step) || next.result;
    state = { ...state, ...next };
    if (!region) return;
    show(region, template());
    if (isOther) region.querySelector<HTMLElement>(`#cx-up${state.step} [data-begin]`)?.focus();
  };

  async function take(file: File | undefined): Promise<void> {
    if (!file) return;
    const fault = fileFault(file);
    change({ error: fault });
    if (fault) return;
    change({ progress: `جاري رفع «${file.name}» وقراءته…` });
    const reply = await preview(file);
    if (!reply) return change({ progress: '', error: 'مقدرناش نقرا الملف ده.' });
    // A refusal leaves the step and an earlier preview as they were.
    change({ progress: '', ...(reply.ok ? previewed(file, reply.body) : { error: errorText(reply) }) });
  }

  async function preview(file: File): Promise<ConnectReply | null> {
    const encoded = await base64Of(file).catch(() => null);
    return encoded === null ? null : call('upload_preview', { file_b64: encoded, file_name: file.name });
  }

  async function commit(): Promise<void> {
    // Once there is a result, the same action leads to the queue and nothing is sent again.
    if (state.result) return navigate('queue');
    if (state.busy) return;
    change({ busy: true, error: '' });
    let reply = await commitOnce();
    // An idle worker ends with the file that it had read, and the server forgets one after a while.
    if (!reply.ok && reply.error === 'UPLOAD_NOT_FOUND' && state.file) {
      const again = await preview(state.file);
      if (again?.ok) {
        // Only the preview is replaced, for its upload_id: `previewed` would also undo the owner's
        // matching and take him back to the second step.
        change({ preview: fieldsOf(again.body) });
        reply = await commitOnce();
      }
    }
    if (reply.ok) return finish(fieldsOf(reply.body));
    const missing = listOf(fieldsOf(reply.body).missing_fields).map(asText);
    const names = missing.length ? ` [${missing.join(', ')}]` : '';
    change({ busy: false, error: errorText(reply) + names });
  }

  // Reads the state anew on each call, which the second try relies on. A price tax that isn't set
  // is left out of the mapping.
  function commitOnce(): Promise<ConnectReply> {
    const { preview: shown, fields, vatDefault, priceTax, savesMapping } = state;
    return call('upload_commit', {
      upload_id: shown?.upload_id,
      mapping: { fields, vat_default: vatDefault, ...(priceTax && { price_tax: priceTax }) },
      save_mapping: savesMapping,
    });
  }

  async function finish(result: Fields): Promise<void> {
    const { invoices, ready, needs, blocked } = reportStats(result.summary);
    const name = asText(state.preview?.file_name) || state.file?.name || '';
    change({ busy: false, result, filter: 'all' });
    // With 7 ready, 2 lacking a code and 1 blocked, `staged` is 9: those lacking a code are in the
    // queue as well.
    const upload = { name, at: new Date().toISOString(), invoices, staged: ready + needs, blocked };
    // A failed write costs only the entry in the list; the invoices are added already.
    await rememberUpload(upload).catch(() => undefined);
    await readRecent();
    void send('q-sync');
    void loadList(true);
  }

  async function readRecent(): Promise<void> {
    change({ recent: (await ownRecord(KEY_CONNECT_UPLOADS).catch(() => undefined)) ?? [] });
  }

  const actions: UploadActions = {
    take,
    change,
    commit,
    // The recent uploads belong to no single file, so they outlast a fresh start.
    reset: () => change(freshUpload(state.recent)),
    save: (name, text) =>
      change({ error: downloadCsv(name, text) ? '' : 'مقدرناش نجهّز الملف للتنزيل. جرّب تاني.' }),
  };

  function template(): TemplateResult {
    return html`${stepper(state.step)}
      <div id="cx-up1" ?hidden=${state.step !== 1}>${pickStep(state, actions)}</div>
      <div id="cx-up2" ?hidden=${state.step !== 2}>${state.preview ? mappingStep(state, actions) : nothing}</div>
      <div id="cx-up3" ?hidden=${state.step !== 3}>${state.preview ? reviewStep(state, actions) : nothing}</div>`;
  }

  return {
    install(given) {
      region = given;
    },
    open() {
      // Draws the state as it was left, so an upload half done is still there; an empty change
      // moves no focus.
      change({});
      void loadList(true);
      return readRecent();
    },
  };
}
