/** What the worker does without a first day. Where the account server reads the system, that decides for itself. */
export function firstDayOptions(id: string, isLocal: boolean) {
  const note = { id: `${id}-hint`, text: 'لو سبته فاضي هنجيب كل الفواتير القديمة كمان.' };
  return { type: 'date' as const, ...(isLocal && { note }) };
}
