const FORMAT = new Intl.DateTimeFormat('ar-EG-u-nu-latn', {
  day: 'numeric',
  month: 'short',
  year: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
});

/** A snapshot's time as the owner reads it. */
export function formatArTime(text: string | undefined): string {
  if (!text) return '—';
  const time = new Date(text);
  return Number.isNaN(time.getTime()) ? text.replace('T', ' ').slice(0, 16) : FORMAT.format(time);
}
