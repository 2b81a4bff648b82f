declare module '../shared/messages' {
  interface Messages {
    'portal-activity-dismiss': { reply: { ok: true } };
  }
}

export {};
