/** What the hub's lists are narrowed to. It stays when another company opens; the cards set it, too. */
export const filters = { group: 'all', account: 'all', alerts: 'all', search: '' };
