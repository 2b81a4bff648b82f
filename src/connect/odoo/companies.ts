import { type Fields, fieldsOf, listOf, numberOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { digitsOf } from '../../shared/typed-figure';
import { fieldsToRead } from './known-fields';
import { idIn } from './reference';
import { ifForbidden, type OdooConfig, type OdooLogin } from './rpc';

/**
 * Whose invoices are read: the company that was chosen, else that of the owner's user, and its branches. None when
 * Odoo doesn't tell. Unasked, Odoo gives the invoices of every company that he may see, and all of them would go out
 * under this one's tax number.
 */
export async function companiesOf(config: OdooConfig, login: OdooLogin): Promise<readonly unknown[]> {
  const company = Number(config.companyId) || (await mainCompany(config, login).catch(ifForbidden(0)));
  return company ? withBranches(config, login, company).catch(ifForbidden([company])) : [];
}

async function mainCompany({ user }: OdooConfig, { uid, call }: OdooLogin): Promise<number> {
  const himself = uid > 0 ? ['id', '=', uid] : ['login', '=', asText(user)];
  const named = { fields: ['company_id'], limit: 1 };
  const [found] = listOf(await call('res.users', 'search_read', [[himself]], named));
  return numberOf(idIn(fieldsOf(found).company_id)) ?? 0;
}

/** Branches are the same taxpayer where they have no tax number of their own, or its. */
async function withBranches(config: OdooConfig, { call }: OdooLogin, company: number): Promise<unknown[]> {
  const fields = await fieldsToRead(config, 'res.company', call);
  // Before Odoo had branches, a company below another was one of its own.
  if (!fields.includes('root_id')) return [company];
  const below = [['id', 'child_of', company]];
  const companies = listOf(await call('res.company', 'search_read', [below], { fields })).map(fieldsOf);
  const taxNumber = ({ id, vat, parent_id }: Fields): string => {
    const parent = id !== company && companies.find((one) => one.id === idIn(parent_id));
    return digitsOf(vat) || (parent ? taxNumber(parent) : '');
  };
  const own = companies.find(({ id }) => id === company);
  return own ? companies.filter((one) => taxNumber(one) === taxNumber(own)).map(({ id }) => id) : [company];
}
