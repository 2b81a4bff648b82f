/*
 * Holds the state of the form for an item code and turns its buttons into requests. begin, pick
 * and set write into one form object; verify, register and keepHere read it, check it before
 * anything is sent, and report through say, which stores the message and repaints. A product taken
 * up by begin travels with the request as external_code. It is dropped, and onKept called, once
 * register comes back without failures or keepHere succeeds. The tax defaults for both of these
 * come from invoiceDefaults.
 */
import { ownRecord } from '../../../company/own-records';
import { DEFAULT_LOCAL_SETTINGS, KEY_LOCAL_SETTINGS } from '../../../company/settings-record';
import { errorText } from '../../../connect/error-texts';
import { isCustomerLocal } from '../../../connect/view/call';
import { GPC_BRICK } from '../../../documents/catalog/code-payload';
import type { GpcBrick } from '../../../documents/catalog/records';
import { faultText } from '../../../shared/not-on-phone';
import { send } from '../../../shared/view/send';
import type { MapRow } from '../../map-rows';
import type { PublishedCode } from '../../published-codes';
import { formatRegisterSummary } from '../../register-summary';
import { type Message, SILENT } from './codes-state';

export interface NewCodeForm {
  /** "usage" shares a code that exists. */
  mode: 'create' | 'usage';
  /**
   * The brick in create mode, where register tests it against GPC_BRICK; in usage mode it is sent
   * along untested.
   */
  parent: string;
  name_ar: string;
  name_en: string;
  /**
   * The code to reuse in usage mode. keepHere reads it too, whatever the mode is.
   */
  code: string;
  unit: string;
}

/** The form for an item that no ready chain holds. */
export class NewCode {
  /**
   * The object stays the same for the life of the class: changes are assigned into it, so a
   * reference held elsewhere sees them.
   */
  readonly form: NewCodeForm = { mode: 'create', parent: '', name_ar: '', name_en: '', code: '', unit: 'EA' };
  /** The product of the owner's system that the code is for, with what happens once the code is approved. */
  product: { external_code: string; then: string } | null = null;
  /** The brick or published code that was pressed last. */
  picked = '';
  message: Message = SILENT;
  /**
   * Set before the request of verify or register and cleared as soon as the reply is there, before
   * the result is painted.
   */
  busy: 'verify' | 'register' | null = null;
  /** The last question went nowhere because no page of the portal is logged in. */
  needsPortal: boolean = false;

  constructor(
    private readonly paint: () => void,
    /** A product may have got its code. */
    private readonly onKept: () => unknown,
  ) {}

  /** A product that has no code yet: the form begins with what is known of it. */
  async begin({ external_code, name, description, unit_type }: MapRow): Promise<void> {
    // An empty name or description falls through to the next, so in the end the external code
    // serves as the name.
    const called = name || description || external_code;
    // Printable ASCII from space to tilde counts as Latin: "Cable 3m" goes to name_en, while "كابل
    // 3m" goes to name_ar because one other character is enough.
    const isLatin = /^[ -~]+$/.test(called);
    Object.assign(this.form, {
      mode: 'create',
      parent: '',
      code: '',
      name_ar: isLatin ? '' : called,
      name_en: isLatin ? called : '',
      unit: unit_type || 'EA',
    });
    // Awaited before product, picked and message are set, so the one paint at the end shows them
    // together. The form's fields have changed by then already.
    const linksItself = await isCustomerLocal();
    const then = linksItself
      ? 'هيتربط بيه لوحده أول ما الضرائب توافق.'
      : 'لما الضرائب توافق، اربطه بيه من «أصناف نظامك وأكوادها».';
    this.product = { external_code, then };
    Object.assign(this, { picked: '', message: SILENT, needsPortal: false });
    this.paint();
  }

  /** The form is for another item after all. */
  forgetProduct(): void {
    this.product = null;
    this.paint();
  }

  /**
   * Merges just the fields given, so an input can report its own change and leave the others as
   * they are.
   */
  set(changed: Partial<NewCodeForm>): void {
    Object.assign(this.form, changed);
    this.paint();
  }

  /**
   * needsPortal falls back to false with each message that doesn't ask for it, so the hint about
   * logging in goes away with the next message.
   */
  say(text: string, tone: Message['tone'] = 'ok', needsPortal = false): void {
    Object.assign(this, { message: { text, tone }, needsPortal });
    this.paint();
  }

  /** Names that the owner typed stay. */
  pick(found: GpcBrick | PublishedCode): void {
    const { form } = this;
    // A published code has itemCode and a brick doesn't; this decides the mode and which field is
    // filled.
    const isPublished = 'itemCode' in found;
    this.picked = isPublished ? found.itemCode : found.brick;
    // The field of the other mode keeps its value: a picked brick leaves code alone, a published
    // code leaves parent alone. With name_en "Tea" typed and name_ar empty, only name_ar is taken
    // from what was found.
    Object.assign(form, {
      ...(isPublished ? { mode: 'usage', code: this.picked } : { mode: 'create', parent: this.picked }),
      name_ar: form.name_ar || found.name_ar,
      name_en: form.name_en || found.name_en,
    });
    this.say(
      `تم اختيار الكود العالمي ${this.picked} وتعبئته في نموذج الإضافة ✓ — اضغط «تحقق على البوابة» أو «إضافة وتسجيل».`,
    );
  }

  async verify(): Promise<void> {
    const brick = this.form.parent.trim();
    // Tested after trimming and before busy is set, so a malformed brick costs no request and
    // blocks nothing.
    if (!GPC_BRICK.test(brick))
      return this.say('اكتب كود GPC Brick صحيح من 8 أرقام يبدأ بـ 1000 للتحقق.', 'bad');
    this.busy = 'verify';
    this.say(`جاري التحقق من وجود الكود ${brick} على البوابة…`, 'ready');
    const reply = await send('portal-code-verify', { brick });
    this.busy = null;
    // A missing reply is handled like a refused one. The true at the end sets needsPortal.
    if (!reply?.ok)
      return this.say(
        faultText(
          reply,
          `افتح بوابة الفاتورة الإلكترونية وسجّل دخول الأول للتحقق المباشر (${reply?.error ?? ''}).`,
        ),
        'bad',
        true,
      );
    // Here the question was answered, and the answer is that the brick isn't listed; needsPortal
    // therefore stays false.
    if (!reply.verified)
      return this.say(
        `تنبيه: الكود ${brick} غير ظاهر في دليل البوابة الحالي. اختار كود GPC آخر من الدليل.`,
        'bad',
      );
    const name = reply.eta_name_ar || reply.eta_name_en;
    this.say(`الكود ${brick} متوافق وموجود رسمياً على البوابة ✓${name && ` (${name})`}`);
  }

  async register(): Promise<void> {
    const { mode, unit } = this.form;
    const parentCode = this.form.parent.trim();
    const name_ar = this.form.name_ar.trim();
    const name_en = this.form.name_en.trim();
    const typed = this.form.code.trim();
    // Only codes with the EG- prefix are put in capitals: "eg-12-a" becomes "EG-12-A", anything
    // else goes out as typed.
    const itemCode = /^eg-/i.test(typed) ? typed.toUpperCase() : typed;
    const reuse = mode === 'usage';
    // The checks depend on the mode: reuse needs only a code, while a new code needs a valid brick
    // and both names.
    if (reuse && !itemCode) return this.say('اكتب كود GS1 أو EGS اللي عايز تعيد استخدامه.', 'bad');
    if (!reuse && !GPC_BRICK.test(parentCode))
      return this.say(
        'اختار الكود العالمي الأب (GPC Brick — 8 أرقام يبدأ بـ 1000) من الدليل فوق أو اكتبه.',
        'bad',
      );
    if (!reuse && !(name_ar && name_en))
      return this.say('اكتب اسم الصنف بالعربي والإنجليزي (البوابة بتطلب الاتنين).', 'bad');
    this.busy = 'register';
    this.say('جاري تسجيل الكود على البوابة…', 'ready');
    const { tax_type, tax_subtype } = await invoiceDefaults();
    // A new code is EGS in any case. A reused one is EGS with the prefix, as "EG-12-A", and
    // otherwise GS1, as a plain row of digits.
    const codeType = !reuse || /^EG-/i.test(itemCode) ? 'EGS' : 'GS1';
    // Spreading a null product adds nothing, so external_code is absent from the item when the
    // form is for no product.
    const item = {
      reuse,
      codeType,
      itemCode,
      parentCode,
      name_ar,
      name_en,
      unit,
      tax_type,
      tax_subtype,
      ...(this.product && { external_code: this.product.external_code }),
    } as const;
    const reply = await send('portal-code-register', { reuse, items: [item] });
    this.busy = null;
    const { text, isError } = formatRegisterSummary(reply);
    // If even one item failed, the product stays, so another try still carries its external_code.
    // onKept isn't awaited; the summary appears without waiting for it.
    if (reply?.ok && 'submitted' in reply && reply.failed.length === 0) {
      this.product = null;
      void this.onKept();
    }
    this.say(text, isError ? 'bad' : 'ok');
  }

  /** The code has been on the portal all along; only this device has to learn of it. */
  async keepHere(): Promise<void> {
    const code = this.form.code.trim();
    if (!code) return this.say('اكتب كود EGS أو GS1 المسجل بالفعل عشان نحفظه محلياً.', 'bad');
    // The local record needs some name to hang on: the product's own code first, then the Arabic
    // name, and the item code itself when both are empty.
    const external_code = this.product?.external_code || this.form.name_ar.trim() || code;
    const reply = await send('local-item-code-op', {
      op: 'approve',
      external_code,
      egs_code: code,
      ...(await invoiceDefaults()),
    });
    if (!reply?.ok) return this.say(`تعذّر حفظ الكود محلياً. ${errorText(reply)}`, 'bad');
    this.product = null;
    void this.onKept();
    this.say(`تم حفظ الكود ${code} محلياً وإعادة فحص الفواتير المنتظرة ✓`);
  }
}

/** What the owner's settings say of items without a tax of their own. */
async function invoiceDefaults() {
  // A failed read counts as no record: spreading undefined adds nothing and the defaults remain.
  // Otherwise stored fields win one by one over the defaults.
  const stored = await ownRecord(KEY_LOCAL_SETTINGS).catch(() => undefined);
  const { tax_type, tax_subtype, doc_kind } = { ...DEFAULT_LOCAL_SETTINGS, ...stored };
  return { tax_type, tax_subtype, doc_kind };
}
