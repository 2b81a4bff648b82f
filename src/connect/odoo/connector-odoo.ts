/** The Odoo connector as other scripts use it. */
export { requestHostPermission } from '../pull/address';
export { mapMoveToQueued, mapMoveType } from './map-move';
export { detectMultiCompany, probeFields } from './probe';
export { pullInvoices } from './pull-invoices';
export { resolveUid } from './rpc';
