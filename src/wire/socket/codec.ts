import { fromBase64, toBase64, toHex } from "../bytes";
import { isRecord } from "../json";

const KEY_BYTES = 32;

/** The one argument of every event, in both directions. Acknowledgement replies travel bare. */
export interface SocketTransportPayload {
  /** What `typeof` says of the value, and "null" for null. */
  type: string;
  /** The ciphertext of the value's text, or an empty value as it is. */
  data: unknown;
}

function isEmpty(value: unknown): boolean {
  return Array.isArray(value) ? value.length === 0 : !value;
}

/** `data` is whatever `encrypt` returns: a caller with an asynchronous cipher awaits it. */
export function wrapPayload(
  value: unknown,
  encrypt: (text: string) => string | Promise<string>,
): SocketTransportPayload {
  const type = value === null ? "null" : typeof value;
  if (isEmpty(value)) return { type, data: value };
  return { type, data: encrypt(type === "object" ? JSON.stringify(value) : String(value)) };
}

export type ReceivedPayload =
  | { value: unknown }
  /** `read` makes the value of the decrypted text, and throws when that should be JSON and isn't. */
  | { ciphertext: string; isJson: boolean; read(plaintext: string): unknown };

const readJson = (text: string): unknown => (text === "" ? "" : JSON.parse(text));
/** So numbers and booleans arrive as text. */
const readText = (text: string): unknown => text;

/** What an event's argument holds. Null when it is no payload at all. */
export function unwrapPayload(argument: unknown): ReceivedPayload | null {
  if (argument === undefined) return { value: undefined };
  if (typeof argument === "string") return { ciphertext: argument, isJson: true, read: readJson };
  if (!isRecord(argument) || typeof argument.type !== "string") return null;
  const { type, data } = argument;
  if (isEmpty(data)) return { value: data };
  if (typeof data !== "string") return null;
  const isJson = type === "object";
  return { ciphertext: data, isJson, read: isJson ? readJson : readText };
}

/** Throws when `joined` isn't Base64. */
export function splitTrailingKey(joined: string): { ciphertext: string; key: string } {
  const bytes = fromBase64(joined);
  return {
    ciphertext: toBase64(bytes.subarray(0, -KEY_BYTES)),
    key: toHex(bytes.subarray(-KEY_BYTES)),
  };
}
