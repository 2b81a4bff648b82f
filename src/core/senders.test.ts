import { beforeEach, expect, test } from 'vitest';
import { EXTENSION_ID, fakePlatform } from '../../tests/fakes/platform';
import { type Sender, usePlatform } from '../shared/platform';
import { isOwnExtensionPage, isPortalScript, isPortalTopFrame } from './senders';

beforeEach(() => usePlatform(fakePlatform()));

const id = EXTENSION_ID;
const portal = 'https://invoicing.eta.gov.eg';

const senders: [
  what: string,
  sender: Sender | undefined,
  passes: { page?: true; portal?: true; top?: true },
][] = [
  ['a page of the extension', { id, origin: `chrome-extension://${id}` }, { page: true }],
  [
    'a page that is known by its address alone',
    { id, url: `chrome-extension://${id}/app.html#queue` },
    { page: true },
  ],
  ["another extension's page", { id: 'other', origin: 'chrome-extension://other' }, {}],
  ['the portal script', { id, origin: portal, frameId: 0 }, { portal: true, top: true }],
  ['the portal script in a sub-frame', { id, origin: portal, frameId: 7 }, { portal: true }],
  [
    'the portal script, address in capitals',
    { id, url: 'HTTPS://Invoicing.ETA.gov.eg/x' },
    { portal: true, top: true },
  ],
  ['a page of the portal without the extension', { origin: portal }, {}],
  ['another sub-domain', { id, origin: 'https://id.eta.gov.eg' }, {}],
  ['the portal on another port', { id, url: `${portal}:8443/` }, {}],
  ['a site whose address begins like the portal', { id, url: `${portal}.example/` }, {}],
  ['a site that names the portal in its path', { id, url: `https://example.org/${portal}/` }, {}],
  ['nobody', undefined, {}],
];

test.each(senders)('%s', (_what, sender, passes) => {
  expect({
    page: isOwnExtensionPage(sender),
    portal: isPortalScript(sender),
    top: isPortalTopFrame(sender),
  }).toEqual({ page: false, portal: false, top: false, ...passes });
});
