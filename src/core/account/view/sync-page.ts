import type { RequestOf } from '../../../shared/messages';
import { platform } from '../../../shared/platform';
import { fieldsOf, textOf } from '../../../shared/records';

/**
 * The account server's page after the sign-in: hands the account's token to the worker, which closes
 * the tab once the account is linked. Only a refusal is told on the page.
 */

interface CardTexts {
  badge: string;
  heading: string;
  paragraph: string;
}

/** The link request that the page carries; null when the page has no token. */
function read(page: Document): ({ type: 'link-account' } & RequestOf<'link-account'>) | null {
  const link = page.querySelector('[data-quorvalen-sync="1"]');
  const token = link?.getAttribute('data-quorvalen-token');
  if (!token) return null;
  return { type: 'link-account', token, email: link?.getAttribute('data-quorvalen-email') ?? '' };
}

export async function install({ document: page }: Window): Promise<void> {
  const request = read(page);
  if (!request) return;
  const answer = fieldsOf(await platform.runtime.sendMessage(request).catch(() => undefined));
  const error = textOf(answer.error);
  if (answer.ok !== true && error) showOnCard(page, refusalTexts(error));
}

function refusalTexts(error: string): CardTexts {
  if (error === 'CONSENT_REQUIRED') {
    return {
      badge: '⚠ خطوة أخيرة مطلوبة',
      heading: 'وافق على سياسة الخصوصية داخل الإضافة أولًا',
      paragraph:
        'افتح أيقونة كورفالين في شريط كروم واضغط «موافق وأكمّل»، ثم أعد تحميل هذه الصفحة (F5) لإتمام الربط فورًا.',
    };
  }
  return {
    badge: '⚠ تعذّر إتمام الربط',
    heading: 'لم يكتمل ربط الحساب',
    paragraph: `الرمز: ${error} — أعد تحميل الصفحة أو افتح الإضافة وأعد المحاولة.`,
  };
}

function showOnCard(page: Document, texts: CardTexts): void {
  const card = page.querySelector('.card');
  const parts = { '.badge': texts.badge, h1: texts.heading, p: texts.paragraph };
  for (const [selector, text] of Object.entries(parts)) {
    const part = card?.querySelector(selector);
    if (part) part.textContent = text;
  }
}
