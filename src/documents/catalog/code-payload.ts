import { asText, cut } from '../../shared/text';
import { itemTypeOfCode } from '../line';

/** What is asked of the tax portal for one item: a new code, or the use of a published one. */
export interface PortalCodePayload {
  codeType?: string;
  itemCode?: string;
  parentCode?: string;
  codeName?: string;
  codeNameAr?: string;
  description?: string;
  descriptionAr?: string;
  activeFrom?: string;
  comment?: string;
}

/** The payload as the portal takes it; for the use of a published code only its type and the code. */
export interface CheckedPayload extends PortalCodePayload {
  ok: true;
  codeType: string;
  itemCode: string;
}

export type PayloadError =
  | 'ITEM_CODE_REQUIRED'
  | 'GS1_CODE_INVALID'
  | 'EGS_CODE_INVALID'
  | 'GPC_BRICK_INVALID'
  | 'CODE_NAME_EN_REQUIRED'
  | 'CODE_NAME_AR_REQUIRED';

export interface RefusedPayload {
  ok: false;
  error: PayloadError;
}

const EGS_CODE = /^EG-[0-9]{9}-[A-Za-z0-9_-]{1,50}$/;
/** The code of a brick of the product classification. */
export const GPC_BRICK = /^1000[0-9]{4}$/;
const NAME_LENGTH = 120;
const DESCRIPTION_LENGTH = 250;

function refuse(error: PayloadError): RefusedPayload {
  return { ok: false, error };
}

function checkUsage(codeType: string, itemCode: string): CheckedPayload | RefusedPayload {
  if (codeType === 'GS1' && itemTypeOfCode(itemCode) !== 'GS1') return refuse('GS1_CODE_INVALID');
  if (codeType !== 'GS1' && !EGS_CODE.test(itemCode)) return refuse('EGS_CODE_INVALID');
  return { ok: true, codeType, itemCode };
}

function checkNewCode(payload: PortalCodePayload, itemCode: string): CheckedPayload | RefusedPayload {
  const parentCode = asText(payload.parentCode).trim();
  const codeName = asText(payload.codeName).trim();
  const codeNameAr = asText(payload.codeNameAr).trim();
  if (!EGS_CODE.test(itemCode)) return refuse('EGS_CODE_INVALID');
  if (!GPC_BRICK.test(parentCode)) return refuse('GPC_BRICK_INVALID');
  if (codeName.length < 3) return refuse('CODE_NAME_EN_REQUIRED');
  if (codeNameAr.length < 2) return refuse('CODE_NAME_AR_REQUIRED');
  return {
    ok: true,
    codeType: 'EGS',
    itemCode,
    parentCode,
    codeName: cut(codeName, NAME_LENGTH),
    codeNameAr: cut(codeNameAr, NAME_LENGTH),
    description: cut(asText(payload.description).trim() || codeName, DESCRIPTION_LENGTH),
    descriptionAr: cut(asText(payload.descriptionAr).trim() || codeNameAr, DESCRIPTION_LENGTH),
    activeFrom: asText(payload.activeFrom) || new Date().toISOString(),
  };
}

/** Checks a request before it is sent: with the mode "usage" for a published code, else for a new one. */
export function validatePortalCodePayload(
  payload: PortalCodePayload,
  mode?: string,
): CheckedPayload | RefusedPayload {
  const itemCode = asText(payload.itemCode).trim();
  if (itemCode === '') return refuse('ITEM_CODE_REQUIRED');
  const codeType = (asText(payload.codeType) || 'EGS').toUpperCase();
  return mode === 'usage' ? checkUsage(codeType, itemCode) : checkNewCode(payload, itemCode);
}
