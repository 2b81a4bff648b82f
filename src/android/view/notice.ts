const ID = 'phone-notice';
const SHOWN_MS = 6000;
let hiding: ReturnType<typeof setTimeout> | undefined;

/** Says in one sentence what the phone can't do, above whatever the page itself makes of it. */
export function tellOwner(text: string): void {
  const line = document.getElementById(ID) ?? createLine();
  line.hidePopover();
  line.showPopover();
  line.textContent = text;
  clearTimeout(hiding);
  hiding = setTimeout(() => line.hidePopover(), SHOWN_MS);
}

function createLine(): HTMLElement {
  const line = Object.assign(document.createElement('div'), { id: ID, role: 'status', popover: 'manual' });
  document.body.append(line);
  return line;
}
