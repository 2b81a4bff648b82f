import type { Chance } from './chance';
import type { Invoice } from './computer';
import type { Life } from './life';

/** Nothing more is to be done about these. */
const SETTLED: readonly string[] = ['valid', 'cancelled', 'rejected'];

/**
 * The owner goes through his invoices and does what each row advises, without asking himself whether that is right.
 * Tells what he did.
 */
export async function goThrough(life: Life, chance: Chance): Promise<string[]> {
  const done: string[] = [];
  for (const { item } of life.computer.invoices()) {
    // The one before may have changed it.
    const invoice = life.computer.invoices().find((one) => one.item.id === item.id);
    const [told, act] = (invoice && remedy(life, invoice, chance)) ?? [];
    if (!act) continue;
    done.push(`${told} ${invoice?.goods} (${item.internal_id})`);
    await act();
    await life.idle.rest();
  }
  return done;
}

type Act = [told: string, act: () => unknown];

function remedy(life: Life, invoice: Invoice, { next }: Chance): Act | undefined {
  const { computer, accountant } = life;
  const { item, label, buttons, isLost, cancellable, control, goods, change } = invoice;
  if (isLost) {
    const copy = life.listed().find(({ internalId }) => internalId === item.internal_id);
    const told = copy ? 'finds on the portal' : 'misses on the portal';
    return [told, () => control.settle(item.id, copy !== undefined, copy?.uuid)];
  }
  if (label.key === 'new') return ['approves', () => computer.send('q-approve', { ids: [item.id] })];
  if (change && change < 0 && buttons.has('إشعار دائن') && (!cancellable || next() < 0.5)) {
    const credit = async () => {
      await computer.credit(item, -change);
      await control.seeChange(item.id);
    };
    return [`credits ${-change} of`, credit];
  }
  if (change !== null && cancellable) {
    life.toCopy.add(item.id);
    return ['cancels', () => control.cancel(item.id, cancellable, '')];
  }
  const pieces = accountant.piecesOf(goods);
  // As he was told when he cancelled it.
  const isCopyDue = label.key === 'cancelled' && life.toCopy.delete(item.id) && pieces > 0;
  if (isCopyDue && !buttons.has('انسخها كجديدة'))
    return [`copies ${pieces} of`, () => computer.copy(item, pieces)];
  if (buttons.has('صلّحها') && pieces) return [`mends to ${pieces}`, () => computer.edit(item, pieces)];
  const offered: [text: string, told: string, isMeant?: boolean][] = [
    ['انسخها كجديدة', 'copies'],
    ['انسخها برقم جديد', 'copies under a new number'],
    ['ارفضها', 'rejects'],
    ['جرّب تاني', 'tries again'],
    ['رفض', 'rejects', buttons.has('صلّحها')],
    ['تمام، شفتها', 'has seen', SETTLED.includes(label.key)],
  ];
  const [text, told] = offered.find(([name, , isMeant = true]) => isMeant && buttons.has(name)) ?? [];
  return text && told ? [told, buttons.get(text)!] : undefined;
}

/** The troubles are over, and he does all that is left to do. Tells what waits all the same. */
export async function settle(life: Life, chance: Chance, tell: (line: string) => void): Promise<string[]> {
  life.endTroubles();
  for (let round = 0; round < 9; round++) {
    await life.pass(round % 4 === 3 ? 25 * 60 : 31);
    const done = await goThrough(life, chance);
    if (done.length > 0) tell(`the owner ${done.join(', ')}`);
    else if (round > 4) break;
  }
  return life.computer
    .invoices()
    .filter(({ label, change }) => !SETTLED.includes(label.key) || change !== null)
    .map(({ goods, item, label, reasons, buttons }) => {
      const why = [label.text, ...reasons.map(({ text }) => text)].join(' · ');
      return `${goods} (${item.internal_id}) waits: ${why} [${[...buttons.keys()].join()}]`;
    });
}
