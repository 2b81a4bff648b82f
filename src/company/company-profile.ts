/** What the company does, as the owner stated it. */
interface CompanyProfile {
  /** Activity codes of the tax authority's list, in the order chosen. */
  activities: readonly string[];
  updated_at: number;
}

export const KEY_COMPANY_PROFILE = 'quorvalen_company_profile';

declare module '../shared/storage' {
  interface StoredRecords {
    [KEY_COMPANY_PROFILE]: CompanyProfile;
  }
}

export function joinedProfiles(here: CompanyProfile | undefined, given: CompanyProfile): CompanyProfile {
  return here?.activities?.length ? here : given;
}
