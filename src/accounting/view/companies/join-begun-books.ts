import { pageNeighbours } from '../../../navigation/view/page-neighbours';
import { quietly } from '../../../shared/quietly';
import { announce, NOT_STORED } from '../../../shared/view/status-line';
import { joinUnnumbered } from '../../joined-records';
import { openCompany } from '../workspace';

/** Puts the books that were begun before their company's number was known into this company's, and shows those. */
export async function joinBegunBooks(rin: string): Promise<void> {
  try {
    await joinUnnumbered(rin);
  } catch {
    return announce(NOT_STORED, 'bad');
  }
  quietly(() => pageNeighbours.backup?.scheduleActionGroupBackup('ضم الدفاتر المكتوبة قبل الربط'));
  await openCompany(rin);
}
