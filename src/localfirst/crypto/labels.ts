/**
 * The texts that keep the uses of the keys apart. They are part of the stored formats: every device of
 * a company must use the same, so that none may ever change.
 */
export const DEVICE_WRAP_INFO = 'quorvalen-device-wrap-key-v1';
export const DEVICE_WRAP_AD = 'quorvalen-device-wrap-data-v1';
export const INVITE_WRAP_INFO = 'quorvalen-invite-wrap-key-v1';
export const INVITE_WRAP_AD = 'quorvalen-invite-wrap-data-v1';
export const RECOVERY_WRAP_AD = 'quorvalen-recovery-wrap-data-v1';
export const STATE_KEY_INFO = 'quorvalen-state-key-v1';
export const KEY_HASH_INFO = 'quorvalen-entry-name-key-v1';
export const FENCE_KEY_INFO = 'quorvalen-fence-key-v1';
export const CONNECTOR_KEY_INFO = 'quorvalen-connector-key-v1';
export const RECOVERY_NAME_LABEL = 'quorvalen-recovery-name-v1|';
export const COMPANY_MARK_LABEL = 'quorvalen-company-mark-name-v1|';

/** What an encrypted record was written for; one moved to another place doesn't open there. */
export const QUEUE_AD = 'quorvalen-local-queue-v1';
export const SETTINGS_AD = 'quorvalen-local-settings-v1';
export const COMPANY_MARK_AD = 'quorvalen-company-mark-v1';
/** Followed by the connector's kind. */
export const CONNECTOR_SECRET_AD = 'quorvalen-connector-secret-v1|';
