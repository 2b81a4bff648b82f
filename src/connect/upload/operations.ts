import { companyOf } from '../../company/company';
import { ownRecord } from '../../company/own-records';
import { KEY_ACCOUNT } from '../../core/account/account-record';
import { ownPageMessages } from '../../core/message-table';
import { KEY_LOCAL_ITEM_MAP } from '../../item-codes/item-map';
import { localSettings } from '../../localfirst/settings';
import { fieldsOf } from '../../shared/records';
import { storedRecord } from '../../shared/storage';
import { localUploadCommit } from './commit';
import { localUploadPreview } from './preview';
import './messages';

/** What the upload tab asks of this device for an account that keeps its invoices here. */
export const uploadMessages = ownPageMessages({
  'local-upload-preview': async ({ params }) =>
    localUploadPreview(fieldsOf(params), await localSettings(companyOf(await storedRecord(KEY_ACCOUNT)))),
  'local-upload-commit': async ({ params }) => {
    const account = await storedRecord(KEY_ACCOUNT);
    const company = companyOf(account);
    const itemMap = (await ownRecord(KEY_LOCAL_ITEM_MAP, company)) ?? {};
    return localUploadCommit(fieldsOf(params), account, itemMap, await localSettings(company));
  },
});
