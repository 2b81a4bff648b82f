import { toHex } from '../../shared/bytes';
import {
  type Bytes,
  decrypt,
  deriveAes,
  deriveHmac,
  encrypt,
  hkdfMaterial,
  IV_LENGTH,
  joined,
  randomBytes,
  TAG_LENGTH,
  utf8,
} from './ciphers';
import { CONNECTOR_KEY_INFO, FENCE_KEY_INFO, KEY_HASH_INFO, STATE_KEY_INFO } from './labels';

/** What the company's data key does; the same on every device with the same key and company id. */
export interface CompanySession {
  /** The name under which the account server keeps an entry: 64 hexadecimal digits. */
  keyH(collection: string, key: string): Promise<string>;
  /** 32 bytes that name an invoice or a connection at the account server's fences. */
  fenceH(bytes: Bytes): Promise<Bytes>;
  /** Records for the account server. */
  seal(plain: Uint8Array, ad: Bytes): Promise<Bytes>;
  open(blob: Bytes, ad: Bytes): Promise<Bytes>;
  /** Credentials of the owner's systems. */
  sealConn(plain: Uint8Array, ad?: Bytes): Promise<Bytes>;
  openConn(blob: Bytes, ad?: Bytes): Promise<Bytes>;
}

const VERSION = 1;

export async function openSession(company: {
  cdkRaw: Uint8Array;
  companyId: string;
}): Promise<CompanySession> {
  if (!company.companyId) throw new Error('COMPANY_ID_REQUIRED');
  const salt = utf8(company.companyId);
  const material = await hkdfMaterial(company.cdkRaw);
  const stateKey = onNeed(() => deriveAes(material, salt, STATE_KEY_INFO));
  const nameKey = onNeed(() => deriveHmac(material, salt, KEY_HASH_INFO));
  const fenceKey = onNeed(() => deriveHmac(material, salt, FENCE_KEY_INFO));
  const connectorKey = onNeed(() => deriveAes(material, salt, CONNECTOR_KEY_INFO));
  return {
    keyH: async (collection, key) => toHex(await hmac(await nameKey(), utf8(`${collection}|${key}`))),
    fenceH: async (bytes) => hmac(await fenceKey(), bytes),
    seal: async (plain, ad) => seal(await stateKey(), plain, ad),
    open: async (blob, ad) => open(await stateKey(), blob, ad),
    sealConn: async (plain, ad) => seal(await connectorKey(), plain, ad),
    openConn: async (blob, ad) => open(await connectorKey(), blob, ad),
  };
}

/** Most sessions use one of the keys alone, and every run opens some. */
function onNeed(derive: () => Promise<CryptoKey>): () => Promise<CryptoKey> {
  let key: Promise<CryptoKey> | undefined;
  return () => {
    key ??= derive();
    return key;
  };
}

async function hmac(key: CryptoKey, bytes: Bytes): Promise<Bytes> {
  return new Uint8Array(await crypto.subtle.sign('HMAC', key, bytes));
}

/** A version byte, the IV, and the encrypted bytes with their tag. */
async function seal(key: CryptoKey, plain: Uint8Array, ad?: Bytes): Promise<Bytes> {
  const iv = randomBytes(IV_LENGTH);
  return joined(Uint8Array.of(VERSION), iv, await encrypt(key, iv, plain, ad));
}

async function open(key: CryptoKey, blob: Bytes, ad?: Bytes): Promise<Bytes> {
  if (blob[0] !== VERSION || blob.length < 1 + IV_LENGTH + TAG_LENGTH) throw new Error('BAD_SEAL');
  return decrypt(key, blob.slice(1, 1 + IV_LENGTH), blob.slice(1 + IV_LENGTH), ad);
}
