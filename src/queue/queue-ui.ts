/** The queue view's rules as other scripts of the page use them. */

export { formatDate, formatMoney, formatTotal } from './amounts';
export { detailView } from './detail-view';
export { buyerName, canRetry, canSelect, sortItems } from './item';
export { hasMissingCode, itemCodeView, missingCodeText, needsMapText, unmappedCodes } from './item-codes';
export { failReason, problemLabel, refusalText } from './reasons';
export { runView } from './run-view';
export { FILTERS, filterOf, statusOf } from './status';
