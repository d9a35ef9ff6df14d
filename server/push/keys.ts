import { createECDH, createSecretKey, hkdfSync } from "node:crypto";
import { secretIn } from "../secretFile";
import { type Settings, StartError } from "../settings";

const SECRET_FILE = "push-keys.secret";
const CURVE = "prime256v1";
const KEY_BYTES = 32;

function makeKey(): Buffer {
  const pair = createECDH(CURVE);
  pair.generateKeys();
  const key = pair.getPrivateKey();
  return Buffer.concat([Buffer.alloc(KEY_BYTES - key.length), key]);
}

/** By these the push services know this server: a phone's address there takes nothing from another. */
export function openPushKeys({ dataFolder }: Pick<Settings, "dataFolder">) {
  const secret = Buffer.from(secretIn(dataFolder, SECRET_FILE, makeKey), "hex");
  const pair = createECDH(CURVE);
  try {
    pair.setPrivateKey(secret);
  } catch {
    throw new StartError(
      `${SECRET_FILE} is damaged. Bring back a copy, or delete it: the phones then register anew.`,
    );
  }
  return {
    publicKey: pair.getPublicKey("base64url"),
    privateKey: secret.toString("base64url"),
    /** Seals the phones' addresses in the database. */
    seal: createSecretKey(Buffer.from(hkdfSync("sha256", secret, "", "push addresses", KEY_BYTES))),
  };
}

export type PushKeys = ReturnType<typeof openPushKeys>;
