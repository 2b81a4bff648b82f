"""Opens and writes backup snapshots (QVN-VAULT-V2) without any code of the extension.

It is written from the format alone, so that a change of the format can't pass unseen: a snapshot that is
stored somewhere must open for as long as the product lives. The unit tests of src/backup/envelope call it
with the system's Python 3; it needs nothing beside the standard library.

It reads a JSON list of tasks, and writes the list of what they gave:
    ["open", SNAPSHOT, PASSPHRASE, RECOVERY_KEY]   the payload
    ["write", PAYLOAD, PASSPHRASE, RECOVERY_KEY]   a snapshot
"""

import base64
import datetime
import gzip
import hashlib
import hmac
import json
import re
import secrets
import sys


# ---- AES-256 and its GCM mode ----

def _sbox():
    box, p, q = [0x63] + [0] * 255, 1, 1
    while True:
        p = p ^ (p << 1 & 0xFF) ^ (0x1B if p & 0x80 else 0)
        q ^= q << 1
        q ^= q << 2
        q ^= q << 4
        q &= 0xFF
        if q & 0x80:
            q ^= 0x09
        rotated = q
        value = q
        for _ in range(4):
            rotated = (rotated << 1 | rotated >> 7) & 0xFF
            value ^= rotated
        box[p] = value ^ 0x63
        if p == 1:
            return box


SBOX = _sbox()


def _doubled(byte):
    return (byte << 1 ^ (0x1B if byte & 0x80 else 0)) & 0xFF


def aes256(key):
    """The function that encrypts one block of 16 bytes with this key."""
    words = [key[i:i + 4] for i in range(0, 32, 4)]
    constant = 1
    for i in range(8, 60):
        word = words[-1]
        if i % 8 == 0:
            word = bytes(SBOX[b] for b in word[1:] + word[:1])
            word = bytes([word[0] ^ constant]) + word[1:]
            constant = _doubled(constant)
        elif i % 8 == 4:
            word = bytes(SBOX[b] for b in word)
        words.append(bytes(a ^ b for a, b in zip(words[-8], word)))
    rounds = [b"".join(words[i:i + 4]) for i in range(0, 60, 4)]

    def block(data):
        state = [a ^ b for a, b in zip(data, rounds[0])]
        for number, round_key in enumerate(rounds[1:], 1):
            state = [SBOX[state[(i + 4 * (i % 4)) % 16]] for i in range(16)]
            if number < 14:
                mixed = []
                for c in range(0, 16, 4):
                    column = state[c:c + 4]
                    total = column[0] ^ column[1] ^ column[2] ^ column[3]
                    mixed += [column[r] ^ total ^ _doubled(column[r] ^ column[(r + 1) % 4]) for r in range(4)]
                state = mixed
            state = [a ^ b for a, b in zip(state, round_key)]
        return bytes(state)

    return block


def _ghash(subkey, data):
    total = 0
    for i in range(0, len(data), 16):
        total ^= int.from_bytes(data[i:i + 16], "big")
        product, factor = 0, subkey
        for bit in range(127, -1, -1):
            if total >> bit & 1:
                product ^= factor
            factor = factor >> 1 ^ (0xE1 << 120 if factor & 1 else 0)
        total = product
    return total


def _gcm(key, nonce, data, associated, cipher):
    """Gives the data en- or decrypted, and the tag over `cipher`, or over the result when that is None."""
    block = aes256(key)
    stream = b"".join(
        block(nonce + (2 + i).to_bytes(4, "big")) for i in range((len(data) + 15) // 16)
    )
    result = bytes(a ^ b for a, b in zip(data, stream))
    cipher = result if cipher is None else cipher
    padded = [part + bytes(-len(part) % 16) for part in (associated, cipher)]
    lengths = (len(associated) * 8).to_bytes(8, "big") + (len(cipher) * 8).to_bytes(8, "big")
    digest = _ghash(int.from_bytes(block(bytes(16)), "big"), b"".join(padded) + lengths)
    mask = int.from_bytes(block(nonce + bytes([0, 0, 0, 1])), "big")
    return result, (digest ^ mask).to_bytes(16, "big")


def seal(key, nonce, plain, associated):
    cipher, tag = _gcm(key, nonce, plain, associated, None)
    return cipher + tag


def unseal(key, nonce, sealed, associated):
    cipher = sealed[:-16]
    plain, tag = _gcm(key, nonce, cipher, associated, cipher)
    if not hmac.compare_digest(tag, sealed[-16:]):
        sys.exit("The tag is wrong.")
    return plain


# ---- The snapshot ----

def hkdf(secret, salt, info):
    """HKDF with SHA-256 for 32 bytes."""
    return hmac.digest(hmac.digest(salt, secret, "sha256"), info + b"\x01", "sha256")


def keys(passphrase, recovery_key, salt, rounds):
    normal = re.sub("[^A-Z0-9]", "", recovery_key.upper())
    password = f"QVN-BRINE-W9-PEPPER|{passphrase}|{normal if len(normal) >= 16 else ''}"
    master = hashlib.pbkdf2_hmac("sha512", password.encode(), salt, rounds, 64)
    return hkdf(master, salt, b"QVN-VAULT-V2-KEYWRAP-1"), hkdf(master, salt, b"QVN-VAULT-V2-AUTHKEY-1")


def associated_data(envelope):
    fields = (envelope["accountId"], envelope["createdAt"], envelope["snapshotId"])
    return "|".join(("QVN-VAULT-V2", *fields)).encode()


def mac(key, envelope):
    names = "v kdf iter snapshotId accountId createdAt requiresRecoveryKey".split()
    names += "salt wrapIv wrappedDek dataIv ciphertext".split()
    # True is 1, and False 0.
    texts = [str(int(v) if isinstance(v := envelope[name], bool) else v) for name in names]
    return hmac.digest(key, "|".join(["QVN-VAULT-V2", *texts]).encode(), "sha256")


def b64(data):
    return base64.b64encode(data).decode()


def open_snapshot(envelope, passphrase, recovery_key):
    raw = {name: base64.b64decode(envelope[name])
           for name in ("salt", "wrapIv", "wrappedDek", "dataIv", "ciphertext", "hmac")}
    wrap_key, mac_key = keys(passphrase, recovery_key, raw["salt"], envelope["iter"])
    if not hmac.compare_digest(mac(mac_key, envelope), raw["hmac"]):
        sys.exit("The MAC is wrong.")
    data_key = unseal(wrap_key, raw["wrapIv"], raw["wrappedDek"], associated_data(envelope))
    data = unseal(data_key, raw["dataIv"], raw["ciphertext"], associated_data(envelope))
    return json.loads(gzip.decompress(data) if envelope["comp"] == "gzip" else data)


def write_snapshot(payload, passphrase, recovery_key):
    salt, wrap_iv, data_iv, data_key = (secrets.token_bytes(n) for n in (32, 12, 12, 32))
    now = datetime.datetime.now(datetime.timezone.utc)
    wrap_key, mac_key = keys(passphrase, recovery_key, salt, 1000)
    envelope = {
        "v": 2, "alg": "AES-256-GCM", "kdf": "PBKDF2-SHA512", "comp": "gzip", "iter": 1000,
        "snapshotId": f"qvn_{int(now.timestamp() * 1000)}_{secrets.token_hex(6)}",
        "accountId": "local",
        "createdAt": now.isoformat(timespec="milliseconds").replace("+00:00", "Z"),
        "requiresRecoveryKey": recovery_key != "", "autoKey": False,
        "reason": "", "category": "manual", "payloadHash": "", "syncedCloud": False,
        "salt": b64(salt), "wrapIv": b64(wrap_iv), "dataIv": b64(data_iv),
    }
    ad = associated_data(envelope)
    envelope["wrappedDek"] = b64(seal(wrap_key, wrap_iv, data_key, ad))
    envelope["ciphertext"] = b64(seal(data_key, data_iv, gzip.compress(json.dumps(payload).encode()), ad))
    envelope["hmac"] = b64(mac(mac_key, envelope))
    return envelope


if __name__ == "__main__":
    programs = {"open": open_snapshot, "write": write_snapshot}
    json.dump([programs[name](*given) for name, *given in json.load(sys.stdin)], sys.stdout)
