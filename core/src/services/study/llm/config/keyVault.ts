import { inObjectStore } from "#core/base/storage/inObjectStore.ts";

/** The keys of one person, encrypted. */
export interface SealedKeyBlob {
  v: 1;
  /** Base64. */
  iv: string;
  /** Base64, the tag included. */
  ct: string;
}

const VAULT = { database: "corvane-vault", store: "keys" };
const KEY_ID = "translation-api-keys";
const IV_BYTES = 12;

let vaultKey: Promise<CryptoKey> | undefined;

/** The key that seals API keys. It never leaves the page's object database, not even as bytes. */
export function getVaultKey(): Promise<CryptoKey> {
  vaultKey ??= loadVaultKey().catch((error) => {
    // The next call tries again.
    vaultKey = undefined;
    throw error;
  });
  return vaultKey;
}

export async function sealKeys(apiKeys: Record<string, string>): Promise<SealedKeyBlob> {
  const iv = crypto.getRandomValues(new Uint8Array(IV_BYTES));
  const text = new TextEncoder().encode(JSON.stringify(apiKeys));
  const sealed = await crypto.subtle.encrypt({ name: "AES-GCM", iv }, await getVaultKey(), text);
  return { v: 1, iv: toBase64(iv), ct: toBase64(new Uint8Array(sealed)) };
}

export async function openKeys({ iv, ct }: SealedKeyBlob): Promise<Record<string, string>> {
  const algorithm = { name: "AES-GCM", iv: fromBase64(iv) };
  const text = await crypto.subtle.decrypt(algorithm, await getVaultKey(), fromBase64(ct));
  return JSON.parse(new TextDecoder().decode(text));
}

async function loadVaultKey(): Promise<CryptoKey> {
  const stored: CryptoKey | undefined = await inObjectStore(VAULT, "readonly", (keys) => keys.get(KEY_ID));
  if (stored) return stored;
  const created = await crypto.subtle.generateKey({ name: "AES-GCM", length: 256 }, false, ["encrypt", "decrypt"]);
  await inObjectStore(VAULT, "readwrite", (keys) => keys.put(created, KEY_ID));
  return created;
}

function toBase64(bytes: Uint8Array): string {
  return btoa(String.fromCharCode(...bytes));
}

function fromBase64(text: string): Uint8Array<ArrayBuffer> {
  return Uint8Array.from(atob(text), (character) => character.charCodeAt(0));
}
