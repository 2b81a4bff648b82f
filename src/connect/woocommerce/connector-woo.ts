/** The WooCommerce connector as other scripts use it. */
export { requestHostPermission } from '../pull/address';
export { mapOrderToQueued } from './map-order';
export { authHeader, pullOrdersPage } from './orders';
export { safeTaxRate } from './tax-rate';
