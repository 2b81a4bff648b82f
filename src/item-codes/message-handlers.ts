/*
 * Routes the item code messages to the functions that do the work and returns their replies.
 * Members of a message are converted before they are passed on: lists through listOf, texts
 * through asText, and a flag holds only when it is exactly true, so a missing one means no.
 */
import { ownPageMessages } from '../core/message-table';
import { listOf } from '../shared/records';
import { localArea, storageRemove } from '../shared/storage';
import { asText } from '../shared/text';
import { searchPortalPublishedCodes, verifyPortalGpcBrick } from './published-codes';
import { registerPortalItemCodes } from './registration/register-codes';
import { listPortalCodesAndRequests } from './requests/list-codes';
import { KEY_CODE_EVENTS } from './requests/records';
import { chooseItemCode } from './scan/choose-code';

export const itemCodeMessages = ownPageMessages({
  'portal-code-list': ({ openIfNeeded }) => listPortalCodesAndRequests(openIfNeeded === true),
  // Removes the decision events alone. The stored requests stay, so those that still wait go on
  // being shown.
  async 'portal-code-events-clear'() {
    await storageRemove(localArea(), [KEY_CODE_EVENTS]);
    return { ok: true };
  },
  'portal-code-register': ({ items, reuse, externalCode }) =>
    registerPortalItemCodes(listOf(items), { reuse: reuse === true, externalCode: asText(externalCode) }),
  'portal-code-verify': ({ brick }) => verifyPortalGpcBrick(asText(brick)),
  'portal-code-search': ({ query, codeType }) => searchPortalPublishedCodes(asText(query), asText(codeType)),
  'item-code-choose': ({ code }) => chooseItemCode(asText(code)),
});
