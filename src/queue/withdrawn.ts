/**
 * Why a valid invoice counts no longer, by the portal's word for its state: its issuer cancelled it, or its
 * buyer refused it. Neither is a fault that could be repaired, so it is never entered again.
 */
export const WITHDRAWN: Readonly<Record<string, string | undefined>> = {
  cancelled: 'ملغية على البوابة',
  rejected: 'رفضها العميل على البوابة',
};
