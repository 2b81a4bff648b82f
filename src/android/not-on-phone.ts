import type { Failure } from '../shared/messages';

/** The token, the tax portals and the owner's other systems are reached from a computer alone. */
export const NOT_ON_PHONE = { ok: false, error: 'NOT_ON_PHONE' } as const satisfies Failure;
