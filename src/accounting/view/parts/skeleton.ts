/** Grey bars where figures and rows will stand. */
export function skeleton(): HTMLElement {
  const place = document.createElement('div');
  place.className = 'card acc-skeleton';
  place.append(...Array.from({ length: 8 }, () => document.createElement('i')));
  return place;
}
