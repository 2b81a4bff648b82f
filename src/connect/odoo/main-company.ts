import { fieldsOf, listOf, numberOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { type OdooConfig, odooCall, resolveUid, usesJson2 } from './rpc';

/**
 * The company that the owner's user belongs to; 0 when Odoo doesn't tell. Unasked, Odoo gives the invoices of
 * every company that he may see, and all of them would go out under this one's tax number.
 */
export async function mainCompany(config: OdooConfig): Promise<number> {
  try {
    const uid = usesJson2(config) ? (numberOf(config.uid) ?? 0) : await resolveUid(config);
    const himself = uid > 0 ? ['id', '=', uid] : ['login', '=', asText(config.user)];
    const named = { fields: ['company_id'], limit: 1 };
    const [user] = listOf(await odooCall(config, uid)('res.users', 'search_read', [[himself]], named));
    const { company_id } = fieldsOf(user);
    return numberOf(Array.isArray(company_id) ? company_id[0] : company_id) ?? 0;
  } catch (failure) {
    // No answer is no answer; only Odoo's own refusal means that it won't tell.
    if (failure instanceof TypeError || failure instanceof DOMException) throw failure;
    return 0;
  }
}
