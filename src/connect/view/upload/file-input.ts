import { errorText } from '../../error-texts';

const MAX_BYTES = 5 * 1024 * 1024;

/** Why a file is not taken at all; empty for one that is worth a look. */
export function fileFault({ name, size }: File): string {
  if (/\.xls$/i.test(name)) return errorText({ error: 'XLS_NOT_SUPPORTED' });
  if (!/\.(?:csv|xlsx)$/i.test(name)) return 'الملف لازم يكون xlsx أو csv.';
  return size > MAX_BYTES ? errorText({ error: 'FILE_TOO_LARGE' }) : '';
}

/** The browser encodes beside the page, which goes on working. */
export function base64Of(file: File): Promise<string> {
  return new Promise((done, failed) => {
    const reader = new FileReader();
    reader.onload = () => done(String(reader.result).replace(/^[^,]*,/, ''));
    reader.onerror = () => failed(reader.error);
    reader.readAsDataURL(file);
  });
}
