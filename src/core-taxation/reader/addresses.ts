/** The addresses that are read, relative to the core-taxation application's own. */

const JSON_FORMAT = '$format=json';

function quoted(text: string): string {
  return `'${encodeURIComponent(text)}'`;
}

export function accountsAddress(service: string): string {
  return `${service}/Accounts?${JSON_FORMAT}&$top=5`;
}

interface Query {
  select?: string;
  expand?: string;
  top?: number;
}

/** The returns of an account, without what was entered in them. */
export const RETURNS_QUERY: Query = {
  select:
    'FormBundleID,StatusID,StatusText,Timestamp,AccountID,RevenueType,RevenueTypeDescription,FormBundleTypeID,FormBundleTypeDescription,FormProcess,FormProcessDescription,PeriodID,ReceiptDate,KeyDate,StraightThroughID,ContractAccount,ContractObject,Period/PeriodID,Period/StartDate,Period/EndDate,Period/Description',
  expand: 'Period',
};

/** One list of an account. */
export function accountListAddress(
  service: string,
  accountId: string,
  list: string,
  { select, expand, top }: Query,
): string {
  const query = [
    select && `$select=${encodeURIComponent(select)}`,
    expand && `$expand=${expand}`,
    JSON_FORMAT,
    top && `$top=${top}`,
  ];
  return `${service}/Accounts(${quoted(accountId)})/${list}?${query.filter(Boolean).join('&')}`;
}

export function entityAddress(service: string, set: string, id: string, select = ''): string {
  const fields = select && `$select=${encodeURIComponent(select)}&`;
  return `${service}/${set}(${quoted(id)})?${fields}${JSON_FORMAT}`;
}

export function mediaAddress(service: string, set: string, id: string): string {
  return `${service}/${set}(${quoted(id)})/$value`;
}

/** The forms that make up a kind of return in a period. */
export function formTypesAddress(service: string, formTypeId: string, periodId: string): string {
  const text = (value: string) => `'${value.replaceAll("'", "''")}'`;
  const filter = `FormBundleTypeID eq ${text(formTypeId)} and PeriodID eq ${text(periodId)}`;
  return `${service}/FormBundleTypes?$filter=${encodeURIComponent(filter)}&${JSON_FORMAT}`;
}

/** A return's own fields, without its detail tables. */
export function formDataAddress(service: string, bundleId: string, formId: string): string {
  return `${service}/GetFormData?FormBundleID=${quoted(bundleId)}&FormID=${quoted(formId)}&FormNo='1'&TableForm=''&${JSON_FORMAT}`;
}
