/** Whether a month YYYY-MM lies in a period, YYYY-MM or YYYY-Qn; what is not known does. */
export function inTargetPeriod(month: string, period: string): boolean {
  if (!month || !period) return true;
  if (/^\d{4}-\d{2}$/.test(period)) return month === period;
  const [, year, quarter] = /^(\d{4})-Q([1-4])$/.exec(period) ?? [];
  if (!year) return true;
  const last = Number(quarter) * 3;
  return month.startsWith(`${year}-`) && Number(month.slice(5)) > last - 3 && Number(month.slice(5)) <= last;
}
