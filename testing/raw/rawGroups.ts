/** People who speak the groups' protocol themselves, with keys that open what they are sent. */
import { createCiphers } from "@/device/shared/ciphers";
import { fromBase64, toBase64, toHex } from "@/wire/bytes";
import { isRecord, recordFrom } from "@/wire/json";
import { pointOf } from "@/wire/keys";
import { groupKeyDataShape } from "@/wire/socket/groups";
import { type RawPerson, signUpRaw } from "./rawApi";
import type { RawSocket } from "./rawSocket";

const ciphers = createCiphers();

export interface KeyedPerson extends RawPerson {
  privateKey: string;
  /** Takes a new key pair and announces it. */
  changeKeys(): Promise<void>;
  /** The group's private key inside key data, whatever holds it. */
  keyIn(source: unknown): Promise<string>;
}

export async function signUpWithKeys(server: { url: string }, name: string): Promise<KeyedPerson> {
  const person = Object.assign(await signUpRaw(server, name), {
    privateKey: "",
    async changeKeys() {
      const { publicKey, privateKey } = await ciphers.createKeyPair();
      await person.ask("POST settings/keychange", { publicKey });
      person.privateKey = privateKey;
    },
    async keyIn(source: unknown) {
      const { key, sPublicKey } = groupKeyDataShape.parse(recordFrom(source));
      const point = toBase64(pointOf(sPublicKey));
      const secret = await ciphers.generateSecret(person.privateKey, point);
      return (await ciphers.decryptText(toHex(fromBase64(secret)), key)).data;
    },
  });
  await person.changeKeys();
  return person;
}

let clock = 0;
/** A time at which nothing else was written. */
export function nextTime(): string {
  clock = Math.max(clock + 1, Date.now());
  return String(clock);
}

export function groupMessage(type: string, fields: Record<string, unknown> = {}) {
  const created = nextTime();
  return { type, created, time: created, content: "", ...fields };
}

/** The messages in what a connection has been handed as its batch. */
export const batchOf = (socket: RawSocket): Record<string, unknown>[] =>
  socket
    .payloadsOf("GET_ALL_GROUP_MESSAGES")
    .flatMap((payload) => recordFrom(payload).data)
    .filter(isRecord);
