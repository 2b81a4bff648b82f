import { asText } from '../../shared/text';
import { toScaledOrNull } from '../money';

/** A code of the tax authority's rules and when it is raised. */
export type Rule<T, Code = string> = readonly [code: Code, isBroken: (subject: T) => boolean];

export function brokenRules<T, Code>(rules: readonly Rule<T, Code>[], subject: T): Code[] {
  return rules.filter(([, isBroken]) => isBroken(subject)).map(([code]) => code);
}

export function isBlank(value: unknown): boolean {
  return asText(value).trim() === '';
}

export function isPositive(value: unknown): boolean {
  return (toScaledOrNull(value) ?? 0n) > 0n;
}
