import { isFields } from '../../shared/records';
import { asText } from '../../shared/text';

const FORBIDDEN_ACTION_PATTERNS = [/\bf5\b/i, /مركز\s*الرسائل/, /message\s*center/i, /تقديم/, /submit/i];

const NAMES = ['id', 'action', 'actionLabel', 'label', 'text', 'title', 'ariaLabel'];
const READERS: ((target: Target) => unknown)[] = [
  (target) => target.getId?.(),
  (target) => target.getText?.(),
  (target) => target.getAttribute?.('aria-label'),
  (target) => target.textContent,
  // A button without a text of its own may show one.
  (target) => target.getDomRef?.()?.textContent,
  (target) => target.getDomRef?.()?.title,
];

interface Target extends Record<string, unknown> {
  getId?(): unknown;
  getText?(): unknown;
  getAttribute?(name: string): unknown;
  getDomRef?(): { textContent?: unknown; title?: unknown } | null;
}

/**
 * Nothing of the filler submits a return: whatever it is about to press passes here first, by its label and
 * by itself. Throws for what may not be pressed.
 */
export function assertSafeAction(label: unknown): true {
  const action = extractActionText(label);
  if (FORBIDDEN_ACTION_PATTERNS.some((pattern) => pattern.test(action)))
    throw new Error(
      `BLOCKED_UNSAFE_ACTION: "${action}" is forbidden (Draft save only; F5 / Message Center / Submit are blocked)`,
    );
  return true;
}

/** All that a control says of itself. */
function extractActionText(label: unknown): string {
  if (!isFields(label)) return asText(label).trim();
  const target = label as Target;
  const parts = [...NAMES.map((name) => () => target[name]), ...READERS.map((read) => () => read(target))];
  return parts.map(readText).filter(Boolean).join(' ').trim();
}

function readText(read: () => unknown): string {
  try {
    return asText(read());
  } catch {
    return '';
  }
}
