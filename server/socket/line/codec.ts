import { createSecretKey, hash } from "node:crypto";
import { transportWord } from "@/wire/digest";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";
import { type SocketTransportPayload, unwrapPayload, wrapPayload } from "@/wire/socket/codec";
import { requireModest } from "../../input";
import { refuse } from "../../refusal";
import { createSeal, open, seal } from "../../sealing";

const KEY_BYTES = 32;

/** The `{type, data}` in which payloads travel. Synchronous, so that events keep their order. */
export interface Codec {
  wrap(value: unknown): SocketTransportPayload;
  /** For a record whose JSON comes in pieces. */
  wrapPieces(): { add(json: string): void; end(): SocketTransportPayload };
  /** Refuses what can't be read. What came without the wrapping passes as it is. */
  unwrap(argument: unknown): unknown;
}

export function createCodec(account: string): Codec {
  const key = createSecretKey(hash("sha256", transportWord(account)), "hex");
  // An official account's app decrypts nothing.
  const readsPlain = Object.values<string>(OFFICIAL_NUMBERS).includes(account);

  function decrypt(data: string): string {
    const bytes = Buffer.from(data, "base64");
    // An app that hasn't derived its key yet takes a random one and appends it.
    const text =
      open(key, bytes) ?? open(bytes.subarray(-KEY_BYTES), bytes.subarray(0, -KEY_BYTES));
    return text ?? refuse("invalid_request", { message: "The event can't be decrypted." });
  }

  return {
    wrap: (value) => wrapPayload(value, (text) => (readsPlain ? text : seal(key, text))),

    wrapPieces() {
      let plain = "";
      const addPlain = (text: string) => {
        plain += text;
      };
      const { add, end } = readsPlain ? { add: addPlain, end: () => plain } : createSeal(key);
      return { add, end: () => ({ type: "object", data: end() }) };
    },

    unwrap(argument) {
      const payload = unwrapPayload(argument);
      if (!payload) return argument;
      if ("value" in payload) return payload.value;
      const text = decrypt(payload.ciphertext);
      if (payload.isJson) requireModest(text);
      try {
        return payload.read(text);
      } catch {
        return refuse("invalid_request", { message: "The event isn't JSON." });
      }
    },
  };
}
