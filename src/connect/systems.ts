import type { PulledSource } from '../queue/item';
import { asText } from '../shared/text';
import type { ConnectionKind } from './connections/records';

export type SystemGroup = 'erp' | 'store' | 'direct';

interface SystemKind {
  name: string;
  /** Stands on the system's colour in place of a logo. */
  logo: string;
  color: string;
  group: SystemGroup;
  desc: string;
}

/** The systems that can be connected, in the order of their cards. */
export const KINDS: Readonly<Record<string, SystemKind> & Record<ConnectionKind, SystemKind>> = {
  odoo: {
    name: 'Odoo',
    logo: 'O',
    color: '#714B67',
    group: 'erp',
    desc: 'فواتير المبيعات المعتمدة من Odoo 15 وما بعده',
  },
  zoho: {
    name: 'Zoho Books',
    logo: 'Z',
    color: '#C8202F',
    group: 'erp',
    desc: 'فواتير المبيعات من Zoho Books',
  },
  daftra: { name: 'Daftra', logo: 'D', color: '#2B6CB0', group: 'erp', desc: 'دفترة للمحاسبة والمخازن' },
  sap_b1: {
    name: 'SAP Business One',
    logo: 'SAP',
    color: '#0A6ED1',
    group: 'erp',
    desc: 'عن طريق Service Layer على سيرفر الشركة',
  },
  dynamics_bc: {
    name: 'Dynamics 365 Business Central',
    logo: 'BC',
    color: '#0B556A',
    group: 'erp',
    desc: 'أونلاين من Microsoft أو على سيرفرك',
  },
  quickbooks: { name: 'QuickBooks', logo: 'qb', color: '#2CA01C', group: 'erp', desc: 'QuickBooks Online' },
  woocommerce: {
    name: 'WooCommerce',
    logo: 'Woo',
    color: '#7F54B3',
    group: 'store',
    desc: 'الطلبات المكتملة بتتحول لفواتير لوحدها',
  },
  shopify: { name: 'Shopify', logo: 'S', color: '#5E8E3E', group: 'store', desc: 'طلبات متجر Shopify' },
  salla: { name: 'Salla', logo: 'سلة', color: '#004956', group: 'store', desc: 'متاجر سلة' },
  excel: {
    name: 'Excel / CSV',
    logo: 'XLS',
    color: '#217346',
    group: 'direct',
    desc: 'ارفع ملف المبيعات وإحنا نطابق الأعمدة',
  },
  api: {
    name: 'رابط مباشر / API',
    logo: 'API',
    color: '#1C3A6B',
    group: 'direct',
    desc: 'نظامك بيبعت الفواتير لينا مباشرة',
  },
  json_local: {
    name: 'JSON على الشبكة المحلية',
    logo: '{ }',
    color: '#4B5565',
    group: 'direct',
    desc: 'برنامج صغير على جهاز في الشركة بيقرا ملفات JSON من فولدر',
  },
};

/** The groups of the directory with their headings, in its order. */
export const GROUPS: readonly (readonly [SystemGroup, string])[] = [
  ['erp', 'أنظمة المحاسبة وERP'],
  ['store', 'متاجر أونلاين'],
  ['direct', 'ملفات وربط مباشر'],
];

/** What is known of a kind; the server may name one that this version has not met. */
export function kindMeta(kind: unknown): SystemKind {
  const name = asText(kind);
  if (Object.hasOwn(KINDS, name)) return KINDS[name]!;
  return {
    name: name || '?',
    logo: (name || '?').slice(0, 3).toUpperCase(),
    color: '#4B5565',
    group: 'direct',
    desc: '',
  };
}

const CHANNELS: Readonly<Record<string, string> & Record<PulledSource, string>> = {
  api: 'API',
  webhook: 'Webhook',
  file: 'Excel',
  odoo: 'Odoo',
  woocommerce: 'WooCommerce',
  erp: 'نظام خارجي',
  // What this device calls the same roads.
  excel: 'Excel',
  woo: 'WooCommerce',
  feed: 'JSON',
  manual: 'فواتير كتبتها بنفسك',
};

/** The road that an invoice or a product code came by. */
export function channelName(channel: unknown): string {
  const text = asText(channel);
  return Object.hasOwn(CHANNELS, text) ? CHANNELS[text]! : text;
}
