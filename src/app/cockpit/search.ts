/*
 * Picks the queue invoices and commands that match a search, within one shared limit.
 */
import { buyerName } from '../../queue/item';
import type { QueueItem } from '../../queue/records';
import { foldLetters } from '../../shared/arabic-letters';

const MOST_SHOWN = 12;

/** The invoices, then the commands, in which the owner's words stand; without any, all commands. */
export function findCommands<C extends { title: string; sub: string }>(
  commands: readonly C[],
  items: readonly QueueItem[],
  search: string,
): { items: readonly QueueItem[]; commands: readonly C[] } {
  const wanted = foldLetters(search.trim());
  const holds = (text: string) => foldLetters(text).includes(wanted);
  // An empty search finds no invoice, while `holds` is then true of every command.
  const found = wanted
    ? items.filter((item) => holds(`${item.internal_id ?? ''} ${buyerName(item)}`)).slice(0, MOST_SHOWN)
    : [];
  // Invoices take their places first: five of them leave seven for commands, twelve leave none.
  return {
    items: found,
    commands: commands
      .filter(({ title, sub }) => holds(`${title} ${sub}`))
      .slice(0, MOST_SHOWN - found.length),
  };
}
