/** How long ago something was, in few letters. */
export function ageText(at: number | undefined, now = Date.now()): string {
  if (!at) return 'لم يتم التحديث بعد';
  const minutes = Math.max(Math.round((now - at) / 60_000), 0);
  const hours = Math.round(minutes / 60);
  if (minutes < 1) return 'محدّث الآن';
  if (minutes < 60) return `منذ ${minutes} د`;
  return hours < 24 ? `منذ ${hours} س` : `منذ ${Math.round(hours / 24)} ي`;
}
