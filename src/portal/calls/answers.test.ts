import { expect, test } from 'vitest';
import { portalDocInfo, portalList } from './answers';
import { otherVersion, PORTAL_PATHS, portalPath } from './paths';

test.each([
  [{ status: 204 }, []],
  [{ status: 200, body: { result: [] } }, []],
  [{ status: 200, body: { documents: null, items: [1] } }, [1]],
  [{ status: 200, body: { rows: [1] } }, null],
  [{ status: 500, body: { result: [1] } }, null],
  [{ network: true as const, error: 'gone' }, null],
])('the list in %j', (answer, list) => {
  expect(portalList(answer)).toEqual(list);
});

test('a document is read under whichever names the portal gives its fields', () => {
  const read = portalDocInfo({ internalId: '', internalID: 7, documentUUID: 'U', documentStatus: 'Valid' });
  expect(read).toMatchObject({ internalId: '7', uuid: 'U', status: 'Valid', longId: '', reason: '' });
});

test('values are encoded into the path, else into the query', () => {
  expect(portalPath(PORTAL_PATHS.documentRaw, { uuid: 'A/B?' })).toBe('/api/v1/documents/A%2FB%3F/raw');
  const query = { InternalId: 'INV 1&$&', CodeTypeID: undefined, Pn: 2 };
  expect(portalPath(PORTAL_PATHS.recent, query)).toBe(
    '/api/v1/documents/recent?InternalId=INV%201%26%24%26&Pn=2',
  );
  expect(otherVersion(otherVersion(PORTAL_PATHS.codeCreate))).toBe(PORTAL_PATHS.codeCreate);
});
