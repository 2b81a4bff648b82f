import { fromBase64 } from '../../shared/bytes';
import { type Fields, isFields, textOf } from '../../shared/records';
import { type RequestContent, type SupportPicture, sentText } from './form';
import { CHROME_RE, OS_RE, VERSION_RE } from './system-info';

/** The screens that the account server knows. */
const PAGES: readonly unknown[] = [
  'app',
  'queue',
  'connect',
  'receipts',
  'token',
  'settings',
  'halted',
  'members',
  'other',
];

/** A new request as the account server takes it; null when the picture is no base64. */
export function buildFormData(content: RequestContent, version: string, system: unknown): FormData | null {
  const form = new FormData();
  form.append('type', content.type);
  form.append('title', content.title);
  form.append('details', content.details);
  if (VERSION_RE.test(version)) form.append('ext_version', version);
  if (isFields(system)) appendSystem(form, system);
  return withPicture(form, content.image);
}

function appendSystem(form: FormData, { page, os, chrome }: Fields): void {
  form.append('page', PAGES.includes(page) ? textOf(page) : 'other');
  if (OS_RE.test(textOf(os))) form.append('os', textOf(os));
  if (CHROME_RE.test(textOf(chrome))) form.append('chrome', textOf(chrome));
}

/** One reply as the account server takes it; null when the picture is no base64. */
export function buildReplyForm(id: string, body: unknown, image: SupportPicture | null): FormData | null {
  const form = new FormData();
  form.append('op', 'reply');
  form.append('id', id);
  form.append('body', sentText(body));
  return withPicture(form, image);
}

function withPicture(form: FormData, image: SupportPicture | null): FormData | null {
  if (!image) return form;
  const bytes = fromBase64(image.b64);
  if (!bytes) return null;
  form.append('image', new Blob([bytes], { type: image.mime }), image.name);
  return form;
}
