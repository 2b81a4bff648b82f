import { numberOf } from '../../shared/records';
import type { Stored } from '../../shared/storage';
import type { HaltRecord } from '../sign-gate/halt';
import type { KEY_TOKEN_STATUS } from './token-status';

type TokenRecord = Stored<typeof KEY_TOKEN_STATUS>[typeof KEY_TOKEN_STATUS];

/**
 * The PIN tries that are left on the token, from whichever told of them last: its refusal of a PIN, or
 * its status. Three wrong PINs lock a token for good, so no page may show an older number.
 */
export function latestTries(halt: HaltRecord | undefined, token: TokenRecord): number | null {
  const told = [halt, token]
    .filter((source) => numberOf(source?.tries_left) !== null)
    .sort((a, b) => (b?.at ?? 0) - (a?.at ?? 0));
  return numberOf(told[0]?.tries_left);
}
