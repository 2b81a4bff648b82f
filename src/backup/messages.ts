declare module '../shared/messages' {
  interface Messages {
    'vault-backup-cloud': { request: { op: 'list' }; reply: { ok: true; snapshots: unknown } };
  }
}

export {};
