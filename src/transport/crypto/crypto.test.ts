/*
 * Checks message encryption, key agreement and the text forms of a key through the public service,
 * and the worker's requests through `answerCipherRequest`. The agreement tests make fresh key
 * pairs, while the rest share one fixed key of 64 hex digits. The last test joins both ways in:
 * what one worker seals must open in the other worker and in the service.
 */
import { joinTrailingKey } from "@testing/trailingKey";
import { describe, expect, it } from "vitest";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";
import { CipherError, cryptoService } from "..";
import { answerCipherRequest } from "./cipherWorkerJobs";

const { encryptMessage, decryptMessage, getSharedSecretKey, getUserKeys } = cryptoService;
const userNumber = "222222222";
const KEY = "0f".repeat(32);

describe("end-to-end content", () => {
  it("is read with the key that two people agree, and with no other", async () => {
    const [ada, ben, eve] = await Promise.all([getUserKeys(), getUserKeys(), getUserKeys()]);
    const agree = (me: typeof ada, other: typeof ada) =>
      getSharedSecretKey({ myPrivateKey: me.privateKey, otherUserPublicKey: other.publicKey });
    const payload = await encryptMessage({ message: "hello 🙂", secretKey: await agree(ada, ben) });
    // Both readers combine their own private key with Ada's public key, so Eve gets a different
    // secret from Ben's. Her result is null and not an exception.
    const readBy = async (reader: typeof ada) =>
      decryptMessage({ payload, userNumber, secretKey: await agree(reader, ada) });

    expect(await readBy(ben)).toBe("hello 🙂");
    expect(await readBy(eve)).toBeNull();
  });

  // An empty, missing or too short key makes the promise reject, so no caller gets a payload that
  // only looks sealed.
  it.each(["", undefined, "abcd"])("is not encrypted under the key %j", async (secretKey) => {
    await expect(encryptMessage({ message: "hello", secretKey })).rejects.toThrow(CipherError);
  });

  // The content is properly sealed under `KEY`, which then travels with it. That must not help,
  // even where the reader's own key is the same.
  it.each([KEY, ""])("can't be forged by appending a key (own key %j)", async (secretKey) => {
    const payload = joinTrailingKey(
      await encryptMessage({ message: "forged", secretKey: KEY }),
      KEY,
    );
    expect(await decryptMessage({ payload, secretKey, userNumber })).toBeNull();
  });

  it.each([
    [OFFICIAL_NUMBERS.marketing, "news!"],
    [OFFICIAL_NUMBERS.limitedSupport, null],
  ])("in the clear from %s reads as %j", async (sender, text) => {
    expect(await decryptMessage({ payload: "news!", secretKey: KEY, userNumber: sender })).toBe(
      text,
    );
  });

  // `AAAA` is well-formed Base64 but holds just three bytes, so decoding alone doesn't make a key.
  it.each(["", "%%", "AAAA"])("has no key with the public key %j", async (otherUserPublicKey) => {
    const { privateKey: myPrivateKey } = await getUserKeys();
    expect(await getSharedSecretKey({ myPrivateKey, otherUserPublicKey })).toBe("");
  });
});

it("turns a key into symbols and back, dropping what is neither", () => {
  // Of these 24 characters the space and the hyphen drop out, which leaves 22 symbols. Upper and
  // lower case have symbols of their own, so the case survives the way back.
  const symbols = cryptoService.hexToBytes("0123456789 abcdef-ABCDEF");
  expect(symbols).toMatch(/^\W{22}$/);
  expect(cryptoService.bytesToHex(`x${symbols}`)).toBe("0123456789abcdefABCDEF");
});

// Padding may be missing. `Phone` and `Tablet` use only letters of the Base64 alphabet, yet must
// stay as they are.
it.each([
  ["QWRhJ3MgcGhvbmU=", "Ada's phone"],
  ["QWRhJ3MgcGhvbmU", "Ada's phone"],
  ["Ada's phone", "Ada's phone"],
  ["Phone", "Phone"],
  ["Tablet", "Tablet"],
])("decodeIfBase64(%j) is %j", (text, decoded) => {
  expect(cryptoService.decodeIfBase64(text)).toBe(decoded);
});

it("seals in a worker what the other worker and the device can open", async () => {
  const ask = async (channel: "encryptionThread" | "decryptionThread", request: object) =>
    JSON.parse(
      `${await answerCipherRequest(channel, JSON.stringify({ id: 7, secret: KEY, ...request }))}`,
    );
  const { data: sealed } = await ask("encryptionThread", {
    message: "hi",
    iv: btoa("i".repeat(16)),
  });

  expect(await ask("decryptionThread", { message: sealed })).toEqual({ id: 7, data: "hi" });
  expect(await cryptoService.generateDecryptedMessage(sealed, KEY)).toBe("hi");
  // A failure to open is still an answer under the request's id, with the error inside `data`.
  // Only a request that can't be parsed gets null.
  expect(await ask("decryptionThread", { message: `A${sealed.slice(1)}` })).toEqual({
    id: 7,
    data: { err: expect.any(String) },
  });
  expect(await answerCipherRequest("decryptionThread", "{")).toBeNull();
});
