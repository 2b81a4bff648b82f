import { vi } from 'vitest';
import { CompanyState } from '../world/account-server/company-state';

/** Plays what the account server does for a company's devices to `fetch`, for unit tests. */
export function fakeCompanyState(): CompanyState {
  const state = new CompanyState();
  vi.stubGlobal('fetch', async (_address: string, { body }: RequestInit) => {
    const answer = state.answer(JSON.parse(String(body)));
    return Response.json(answer.body, { status: answer.status });
  });
  return state;
}
