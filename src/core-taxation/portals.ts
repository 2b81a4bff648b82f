import {
  SAP_HOME_URL,
  SAP_ORIGIN_PATTERN,
  SAP_WORKSPACE_ORIGIN_PATTERN,
  SAP_WORKSPACE_URL,
} from '../shared/settings';

/** The portals where returns are filed. Only the first can be read so far. */
export const SAP_PORTALS = {
  sap_mcf_v1: {
    id: 'sap_mcf_v1',
    labelAr: 'بوابة ساب الرئيسية (المأموريات المميكنة — النوع الأول)',
    workspaceUrl: SAP_WORKSPACE_URL,
    workspaceOriginPattern: SAP_WORKSPACE_ORIGIN_PATTERN,
    sapOriginPattern: SAP_ORIGIN_PATTERN,
    sapHomeUrl: SAP_HOME_URL,
    /** Where the application keeps its data, unless its page says otherwise. */
    erpServiceFallback: '/sap/opu/odata/sap/ERP_FMCA_MC_SRV',
    zgwServiceFallback: '/sap/opu/odata/sap/ZGW_SEARCHHELPS_MCF_SRV',
    subscServiceFallback: '/sap/opu/odata/sap/ZGW_SUBSCRIPTION_SPRINT3_SRV',
    supported: true,
  },
  legacy_eservice_v2: {
    id: 'legacy_eservice_v2',
    labelAr: 'البوابة الضريبية الأخرى (النوع الثاني — قريباً)',
    supported: false,
  },
} as const;

export const {
  id: PORTAL_ID,
  erpServiceFallback: ERP_SERVICE,
  zgwServiceFallback: SEARCH_HELP_SERVICE,
  subscServiceFallback: SUBSCRIPTION_SERVICE,
} = SAP_PORTALS.sap_mcf_v1;
