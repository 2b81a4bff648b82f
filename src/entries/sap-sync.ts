import * as QuorvalenSapSync from '../core-taxation/sap-sync';

Object.assign(globalThis, { QuorvalenSapSync });
