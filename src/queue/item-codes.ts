import type { CodeSuggestion, ItemCodeChoice, ItemCodesState, NamedCode } from '../item-codes/records';
import type { QueueItem } from './records';
import { ITEM_CODE_MISSING } from './status';

/** What the queue says about item codes that invoices wait for. */

export interface ItemCodeNote {
  text: string;
  /** Registered codes that the owner can pick. */
  choices: readonly ItemCodeChoice[];
  /** Services that the owner could still register. */
  suggestions: readonly CodeSuggestion[];
  registerUrl: string;
}

/** How many codes are named before the rest is counted. */
const NAMED_CODES = 3;

export function hasMissingCode(items: Record<string, QueueItem>): boolean {
  return Object.values(items).some(
    ({ status, problems }) => status === 'queued_review' && problems?.includes(ITEM_CODE_MISSING),
  );
}

/** The owner's own codes that have no item code yet. */
export function unmappedCodes(item: QueueItem): string[] {
  return (item.unmapped_codes ?? [])
    .map((entry) =>
      typeof entry === 'string' ? entry : entry.external_code || entry.code || entry.description,
    )
    .map((code) => code?.trim() ?? '')
    .filter(Boolean);
}

export function needsMapText(item: QueueItem): string {
  const codes = unmappedCodes(item);
  // A link of the product would give the same code to what the account's company sells.
  if (item.client)
    return `الصنف ${codes.slice(0, NAMED_CODES).join('، ')} من غير كود. اكتب كوده عند الشركة دي من «صلّحها».`;
  if (codes.length === 0) return 'في صنف مش مربوط بكود EGS. الفاتورة هتستنى في الطابور لحد ما تربطه.';
  const others = codes.length - NAMED_CODES;
  const rest = others > 0 ? ` و${others} كمان` : '';
  return `الصنف ${codes.slice(0, NAMED_CODES).join('، ')}${rest} مش مربوط بكود EGS. الفاتورة هتستنى لحد ما تربطه.`;
}

export function missingCodeText(found?: ItemCodesState): string {
  if (found?.state === 'none') return 'مفيش كود صنف مسجّل على البوابة باسم شركتك. شوف الاقتراحات فوق.';
  if (found?.state === 'no_match') return 'اختار كود الصنف من القايمة فوق وهتتكمّل الفاتورة.';
  return 'كود الصنف ناقص. هنقراه لوحدنا من أكوادك المتسجلة على البوابة أول ما تفتحها وتسجّل دخول.';
}

export function codeName({ name_ar, name_en }: Partial<NamedCode>): string {
  return name_ar || name_en || '';
}

/** Null when the scan found nothing worth telling. */
export function itemCodeView(found: ItemCodesState | undefined, isAwaited: boolean): ItemCodeNote | null {
  const { picked, suggestions = [], choices = [], register_url: registerUrl = '' } = found ?? {};
  const note = (text: string, more: Partial<ItemCodeNote> = {}): ItemCodeNote => ({
    text,
    choices: [],
    suggestions: [],
    registerUrl: '',
    ...more,
  });
  switch (found?.state) {
    case 'picked': {
      if (!picked?.code) return null;
      const text = `اخترنا الكود ${named(picked)} من الأكواد المتسجلة عندك على البوابة.`;
      if (!found.tie || choices.length === 0) return note(text);
      return note(`${text} لقينا أكتر من كود قريب لنشاطك، تقدر تختار غيره من القايمة.`, { choices });
    }
    case 'manual':
      return picked?.code ? note(`كود الصنف المستخدم في فواتيرك: ${named(picked)} (إنت اللي حدّدته).`) : null;
    case 'none':
      return note(
        'مالقيناش أي كود صنف مسجّل ومفعّل باسم شركتك على البوابة، والفواتير مش هتتعتمد من غير كود. سجّل كود لخدمتك من البوابة وإحنا هنختاره لوحدنا.',
        { suggestions, registerUrl },
      );
    case 'no_match':
      return note(
        `أكوادك المسجّلة على البوابة: ${found.registered_count || choices.length}، ومفيش واحد منها واضح إنه لنشاطك. اختار الكود اللي بتستخدمه في فواتيرك:`,
        { choices, suggestions, registerUrl },
      );
    case 'unreadable':
      return isAwaited
        ? note('مقدرناش نقرا أكواد الأصناف من البوابة. هنحاول تاني لما تفتح البوابة وتسجّل دخول.', {
            suggestions,
          })
        : null;
    case 'server_error':
      return isAwaited
        ? note('قرينا أكوادك من البوابة بس سيرفر كورفالين ما ردّش. هنحاول تاني بعد شوية.', { suggestions })
        : null;
    default:
      return null;
  }
}

function named(code: NamedCode): string {
  const name = codeName(code);
  return name ? `${code.code} – ${name}` : code.code;
}
