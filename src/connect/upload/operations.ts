import { KEY_ACCOUNT } from '../../core/account/account-record';
import { ownPageMessages } from '../../core/message-table';
import { KEY_LOCAL_ITEM_MAP } from '../../item-codes/item-map';
import { localSettings } from '../../localfirst/settings';
import { fieldsOf } from '../../shared/records';
import { localArea, storageGet } from '../../shared/storage';
import { localUploadCommit } from './commit';
import { localUploadPreview } from './preview';
import './messages';

/** What the upload tab asks of this device for an account that keeps its invoices here. */
export const uploadMessages = ownPageMessages({
  'local-upload-preview': ({ params }) => localUploadPreview(fieldsOf(params)),
  'local-upload-commit': async ({ params }) => {
    const records = await storageGet(localArea(), [KEY_ACCOUNT, KEY_LOCAL_ITEM_MAP]);
    return localUploadCommit(
      fieldsOf(params),
      records[KEY_ACCOUNT],
      records[KEY_LOCAL_ITEM_MAP] ?? {},
      await localSettings(),
    );
  },
});
