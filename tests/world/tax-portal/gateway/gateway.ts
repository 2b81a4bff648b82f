import { TAX_PORTAL } from '../../../../src/shared/settings';
import { type Answer, hostOf, type System, type WorldRequest } from '../../system';
import type { PortalLogin } from '../login';

/** One call of the portal's interface; `parts` are the path's groups. */
export interface Route {
  method: 'GET' | 'POST' | 'PUT';
  /** As the path stands after "/api/v1/" or "/api/v1.0/", without regard to letter case. */
  path: RegExp;
  /** Undefined leaves the call to the next route of its path. */
  answer(request: WorldRequest, parts: readonly string[]): Answer | undefined;
}

/** Gives the answer in the portal's place; `own` makes the portal's. Undefined leaves the call to the portal. */
type Override = (request: WorldRequest, own: () => Answer) => Answer | undefined | Promise<Answer>;

const CORS = {
  'Access-Control-Allow-Origin': TAX_PORTAL.origin,
  'Access-Control-Allow-Headers': 'Authorization, Content-Type',
  'Access-Control-Allow-Methods': 'GET, POST, PUT',
};

/** The portal's interface on its own host: takes calls from the portal's page alone, with its login. */
export class TaxGateway implements System {
  readonly hosts = [hostOf(TAX_PORTAL.gatewayOrigin)];
  private readonly overrides: { path: RegExp; answer: Override }[] = [];

  constructor(
    private readonly login: () => PortalLogin | null,
    /** Each subject of the interface adds its own. */
    private readonly routes: readonly Route[],
  ) {}

  /** Makes calls of a path answer something else until the returned function is called. */
  override(path: RegExp, answer: Answer | Override): () => void {
    const override = { path, answer: typeof answer === 'function' ? answer : () => answer };
    this.overrides.unshift(override);
    return () => void this.overrides.splice(this.overrides.indexOf(override), 1);
  }

  async answer(request: WorldRequest): Promise<Answer> {
    const { status, headers, body } =
      request.method === 'OPTIONS' ? ({ status: 204 } as Answer) : await this.call(request);
    return { status, headers: { ...CORS, ...headers }, body };
  }

  private async call(request: WorldRequest): Promise<Answer> {
    const login = this.login();
    const isValid = login && login.expiresAt * 1000 > Date.now();
    if (!isValid || request.headers.authorization !== `Bearer ${login.token}`) return { status: 401 };
    for (const { path, answer } of this.overrides) {
      const answered = path.test(request.path) && (await answer(request, () => this.own(request)));
      if (answered) return answered;
    }
    return this.own(request);
  }

  private own(request: WorldRequest): Answer {
    const path = request.path.replace(/^\/api\/v1(\.0)?\//i, '');
    for (const route of this.routes) {
      const parts = route.method === request.method && route.path.exec(path);
      const answered = parts ? route.answer(request, parts.slice(1)) : undefined;
      if (answered) return answered;
    }
    return { status: 404 };
  }
}
