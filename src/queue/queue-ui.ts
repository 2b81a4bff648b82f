/** The queue view's rules as other scripts of the page use them. */

export { runView } from '../runner/run-view';
export { formatDate, formatMoney, formatTotal } from './amounts';
export { detailView } from './detail-view';
export { buyerName, canRetry, canSelect, sortItems } from './item';
export { hasMissingCode, itemCodeView, missingCodeText, needsMapText, unmappedCodes } from './item-codes';
export { failReason, problemLabel, refusalText } from './reasons';
export { FILTERS, filterOf, statusOf } from './status';
