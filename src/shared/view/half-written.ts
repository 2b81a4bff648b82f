import { quietly } from '../quietly';
import { type CompanyPrefix, type CompanyRecords, companyRecord } from '../storage';

/**
 * What is half written in a form, by company: a page that is closed, also by an update of the extension, takes nothing
 * along. One page at a time has it: what another one still shows would be sent twice.
 */
export function halfWritten<P extends CompanyPrefix>(prefix: P) {
  const own = new Set<string>();
  const latest = new Map<string, CompanyRecords[P]>();
  return {
    /** What an earlier page left behind. */
    async takeUp(company: string): Promise<CompanyRecords[P] | undefined> {
      const { key, read } = companyRecord(prefix, company);
      if (!own.has(key) && !(await holds(key))) return undefined;
      own.add(key);
      return read();
    },
    keep(company: string, draft: CompanyRecords[P]): void {
      const { key, change } = companyRecord(prefix, company);
      if (!own.has(key)) return;
      latest.set(key, draft);
      // Keys come faster than they are stored: each time all that is written by then.
      quietly(() => change(() => latest.get(key)));
    },
  };
}

/** Until the page is closed. */
function holds(name: string): Promise<boolean> {
  return new Promise((resolve) => {
    void navigator.locks.request(`quorvalen-page:${name}`, { ifAvailable: true }, (lock) => {
      resolve(lock !== null);
      return lock && new Promise(() => undefined);
    });
  });
}
