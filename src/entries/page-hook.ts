import * as hook from '../portal/view/page-hook';

declare global {
  var QuorvalenEta: Partial<typeof hook> | undefined;
}

globalThis.QuorvalenEta = Object.assign(globalThis.QuorvalenEta ?? {}, hook);
hook.install(window);
