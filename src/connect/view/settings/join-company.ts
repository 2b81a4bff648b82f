/*
 * Draws what a device sees while its company key is in trouble: how to join the other devices, the
 * fields for that, and a button to go on alone. The fields and their handlers come from the
 * caller, so this module sends a single request of its own, and its outcome goes to `tell`.
 */
import type { KeyTrouble } from '../../../localfirst/company-key/key-trouble';
import type { Tone } from '../../../shared/tone';
import { html, type TemplateResult } from '../../../shared/view/render';
import { send } from '../../../shared/view/send';
import { errorText } from '../../error-texts';

/**
 * Both tables are keyed by KeyTrouble, so a new kind of trouble needs a text in each.
 */
const WAYS: Readonly<Record<KeyTrouble, string>> = {
  apart:
    'الجهاز ده عمل مفتاح لوحده، فمش شايف اللي أجهزتك التانية بتدخّله. اعمل رابط دعوة من جهازك التاني والصقه هنا، أو اكتب رمز الاسترداد.',
  lost: 'مفتاح الشركة مش بيفتح على الجهاز ده. اعمل رابط دعوة من جهازك التاني والصقه هنا، أو اكتب رمز الاسترداد.',
};
/**
 * The price of going on alone differs: with `lost`, the keys of the connected systems must be
 * typed again as well.
 */
const ALONE: Readonly<Record<KeyTrouble, string>> = {
  apart: 'معندكش الجهاز التاني؟ كمّل بالجهاز ده لوحده: أي جهاز تاني للشركة هيوقف إدخال لحد ما ينضم له.',
  lost: 'معندكش ده ولا ده؟ كمّل بمفتاح جديد: أي جهاز تاني للشركة هيوقف إدخال لحد ما ينضم له، وهتكتب مفاتيح الأنظمة المربوطة من جديد.',
};

/** The ways out for a device that may enter nothing; their fields stand in the template given. */
export function joinCompany(
  trouble: KeyTrouble,
  fields: TemplateResult,
  tell: (text: string, tone: Tone) => void,
): TemplateResult {
  // Does not take the section away itself; the caller does so once its records no longer show a
  // trouble. An absent answer is reported as SERVER_UNREACHABLE.
  const goOnAlone = async () => {
    const answer = await send('local-key-alone');
    if (answer?.ok) tell('الجهاز ده بقى أساس الشركة ✓ — ضم أجهزتك التانية برابط دعوة من هنا.', 'ok');
    else tell(errorText(answer ?? { error: 'SERVER_UNREACHABLE' }), 'bad');
  };
  return html`<section id="cx-key-trouble" class="settings-part" aria-labelledby="cx-key-trouble-title">
    <h4 id="cx-key-trouble-title">ضم الجهاز ده لأجهزة شركتك</h4>
    <p>${WAYS[trouble]}</p>
    ${fields}
    <p>${ALONE[trouble]}</p>
    <div class="row"><button type="button" id="cx-key-alone" @click=${goOnAlone}>كمّل بالجهاز ده لوحده</button></div>
  </section>`;
}
