/** How gently the portal is read: one GET after the other, with pauses between. */
export const SAP_SAFETY_POLICY = {
  readOnly: true,
  concurrency: 1,
  minDelayMs: 950,
  jitterMs: 550,
  maxRetries: 2,
  backoffBaseMs: 3000,
  /** Between two whole readings. */
  cooldownMs: 45_000,
  requestTimeoutMs: 25_000,
  maxBundlesCap: 1500,
  maxAlertsCap: 250,
} as const;
