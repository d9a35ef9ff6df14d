/*
 * Sends values through the codec and back, and feeds it arguments that it must read in other forms
 * or refuse. Most cases share one codec, made for a single account.
 */
import { joinTrailingKey } from "@testing/trailingKey";
import { describe, expect, it } from "vitest";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";
import { encryptMessage } from "../crypto/ciphers";
import { createTransportCodec } from "./transportCodec";

const codec = await createTransportCodec("111111111");

describe("the transport codec", () => {
  // Objects and arrays come back as they were, but a number or boolean arrives as text: 7 as "7".
  // An empty object is encrypted, unlike the empty array further down.
  it.each([
    { value: { a: "é🙂" }, type: "object", arrives: { a: "é🙂" } },
    { value: [1, "2"], type: "object", arrives: [1, "2"] },
    { value: {}, type: "object", arrives: {} },
    { value: '[{"id":"1"}]', type: "string", arrives: '[{"id":"1"}]' },
    { value: 7, type: "number", arrives: "7" },
    { value: true, type: "boolean", arrives: "true" },
  ])("encrypts $value", async ({ value, type, arrives }) => {
    const payload = await codec.encode(value);
    // At least 43 characters of the base64 alphabet, so none of these values could pass
    // unencrypted.
    expect(payload).toEqual({ type, data: expect.stringMatching(/^[\w+/]{43,}=*$/) });
    expect(await codec.decode(payload)).toEqual(arrives);
  });

  it.each([
    ["", "string"],
    [0, "number"],
    [false, "boolean"],
    [[], "object"],
    [null, "null"],
    [undefined, "undefined"],
  ])("lets the empty value %j travel as it is", async (data, type) => {
    expect(await codec.encode(data)).toEqual({ type, data });
    expect(await codec.decode({ type, data })).toEqual(data);
  });

  it("reads a bare ciphertext, one with its key appended, and no argument", async () => {
    // Only the `data`, without the type around it, and still an object comes out.
    expect(await codec.decode((await codec.encode({ a: 1 })).data)).toEqual({ a: 1 });
    // A key of 64 characters that isn't the account's, so the decoding has to fall back on the key
    // appended to the ciphertext.
    const secretKey = "0f".repeat(32);
    const ciphertext = await encryptMessage({ message: '{"a":1}', secretKey });
    const data = joinTrailingKey(ciphertext, secretKey);
    expect(await codec.decode({ type: "object", data })).toEqual({ a: 1 });
    expect(await codec.decode(undefined)).toBeUndefined();
  });

  it("takes an official account's payloads in the clear", async () => {
    const official = await createTransportCodec(OFFICIAL_NUMBERS.marketing);
    expect(await official.decode({ type: "object", data: '{"a":1}' })).toEqual({ a: 1 });
  });

  it("refuses what it can't read, and quotes none of it", async () => {
    const forAnother = await (await createTransportCodec("222222222")).encode({ a: 1 });
    // Decrypts well, but the changed type makes the codec parse "a secret" as JSON, which fails.
    const notJson = { ...(await codec.encode("a secret")), type: "object" };
    const plain = { type: "object", data: { a: "secret" } };
    for (const argument of [forAnother, notJson, plain, { type: "string", data: "%%" }, null, 7]) {
      // The message must begin with "The " and not hold "secret" anywhere after it, which catches
      // an error that repeats the content.
      await expect(codec.decode(argument)).rejects.toThrow(/^The (?!.*secret)/);
    }
  });
});
