/*
 * Encrypts what goes out on a connection and reads what comes in, with one key derived from the
 * account's number. Empty values skip the cipher in both directions. Reading tries the account's
 * key first, then a key appended to the ciphertext.
 */
import { transportKey } from "@/wire/digest";
import { type SocketTransportPayload, unwrapPayload, wrapPayload } from "@/wire/socket/codec";
import {
  CipherError,
  decryptMessage,
  decryptWithTrailingKey,
  encryptMessage,
} from "../crypto/ciphers";

export interface TransportCodec {
  encode(value: unknown): Promise<SocketTransportPayload>;
  /** Rejects when the argument can't be read, without quoting any of it. */
  decode(argument: unknown): Promise<unknown>;
}

export async function createTransportCodec(userNumber: string): Promise<TransportCodec> {
  const secretKey = await transportKey(userNumber);
  return {
    async encode(value) {
      const { type, data } = wrapPayload(value, (message) =>
        encryptMessage({ message, secretKey }),
      );
      return { type, data: await data };
    },

    async decode(argument) {
      const received = unwrapPayload(argument);
      if (!received) throw new CipherError("The argument is no payload");
      // Tests for the field, not its value, since 0, false and an empty string are valid here.
      if ("value" in received) return received.value;
      const payload = received.ciphertext;
      // Only null or undefined leads to the second attempt, so an empty plaintext counts as a
      // success.
      const plaintext =
        (await decryptMessage({ payload, secretKey, userNumber })) ??
        (await decryptWithTrailingKey(payload));
      if (plaintext === null) throw new CipherError("The transport key does not fit");
      try {
        return received.read(plaintext);
      } catch {
        // The parser's own error is dropped, since it may quote the decrypted text.
        throw new CipherError("The payload is not JSON");
      }
    },
  };
}
