/*
 * Checks the ciphers against Node's own crypto, so that the format and the key agreement hold
 * beyond a round trip through the same code. Unfit keys and altered texts have to come back as an
 * error status or `null`, while a bad curve point has to reject.
 */
import { createCipheriv, createECDH, randomBytes } from "node:crypto";
import { expect, test } from "vitest";
import { createCiphers } from "./ciphers";

const ciphers = createCiphers();
const key = randomBytes(32);
const hex = key.toString("hex");

test("reads a text that another implementation sealed as IV, ciphertext and tag", async () => {
  const iv = randomBytes(16);
  const cipher = createCipheriv("aes-256-gcm", key, iv);
  // Array items are evaluated in order, which matters here: Node gives the tag only after
  // `final()`.
  const sealed = Buffer.concat([iv, cipher.update("grüß 👋"), cipher.final(), cipher.getAuthTag()]);
  expect(await ciphers.decryptText(hex, sealed.toString("base64"))).toEqual({
    status: "ok",
    data: "grüß 👋",
  });
});

test("seals each time anew, and refuses a changed text or an unfit key", async () => {
  const { data } = await ciphers.encryptText(hex, "hello");
  // Equal texts must not give equal results, or a reader could tell that they are the same.
  expect((await ciphers.encryptText(hex, "hello")).data).not.toBe(data);
  expect((await ciphers.decryptText(hex, data)).data).toBe("hello");
  // The first character holds the top six bits of the first byte, so swapping it is sure to alter
  // the data. The 16-byte key would do for AES-128, yet is refused, because only 32 bytes fit
  // here.
  const replies = await Promise.all([
    ciphers.decryptText(hex, (data.startsWith("A") ? "B" : "A") + data.slice(1)),
    ciphers.decryptText("00".repeat(32), data),
    ciphers.decryptText(hex, "not base64!"),
    ciphers.encryptText("00".repeat(16), "a 128-bit key"),
    ciphers.encryptText("", "no key"),
  ]);
  expect(replies.map(({ status }) => status)).toEqual(Array(5).fill("error"));
});

test("opens several texts in their order, but for those that the key doesn't fit", async () => {
  const seal = async (text: string) => (await ciphers.encryptText(hex, text)).data;
  const sealed = [await seal("one"), "not base64!", await seal(""), await seal("three")];
  // A sealed empty text comes back as an empty string, so callers must compare with `null` and not
  // test for falsiness.
  expect(await ciphers.decryptTexts(hex, sealed)).toEqual(["one", null, "", "three"]);
  expect(await ciphers.decryptTexts("00".repeat(16), sealed)).toEqual([null, null, null, null]);
});

test("agrees a secret with another implementation, but not with a point off the curve", async () => {
  const mine = await ciphers.createKeyPair();
  const peer = createECDH("prime256v1");
  const peerPoint = peer.generateKeys("base64");
  // `publicKey` lacks the leading byte 4 that marks an uncompressed point, and Node needs it. The
  // peer's point is passed with that byte included.
  const myPoint = Buffer.concat([Buffer.of(4), Buffer.from(mine.publicKey, "base64")]);
  expect(await ciphers.generateSecret(mine.privateKey, peerPoint)).toBe(
    peer.computeSecret(myPoint).toString("base64"),
  );
  // 65 bytes of 4 have the right length and the right first byte, so only the curve check can
  // refuse them.
  const offCurve = Buffer.alloc(65, 4).toString("base64");
  await expect(ciphers.generateSecret(mine.privateKey, offCurve)).rejects.toThrow();
});
