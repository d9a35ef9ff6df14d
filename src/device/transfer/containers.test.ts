/*
 * Seals random bytes into a container on the memory device and opens it again, whole or spoiled.
 * `containerOf` does the sealing and returns what a test needs to tamper with the container and
 * open it.
 */
import { randomBytes } from "node:crypto";
import { expect, test } from "vitest";
import { createMemoryDevice } from "../memory";

const KEY = "ab".repeat(32);
const CHUNK = 1000;
const plain = "/documents/plain";
const container = "/documents/container";
const output = "/documents/output";
const { signal } = new AbortController();

async function containerOf(size: number) {
  const { files, backupFiles } = createMemoryDevice();
  const content = new Uint8Array(randomBytes(size));
  await files.write(plain, content);
  const seal = { key: KEY, from: plain, to: container, chunkBytes: CHUNK };
  await backupFiles.encryptBackupMediaFile(seal, signal);
  const read = async (path: string) => new Uint8Array(await (await files.read(path)).arrayBuffer());
  const open = (key = KEY) =>
    backupFiles.decryptBackupMediaFile({ key, from: container, to: output }, signal);
  return { files, content, read, open };
}

// Sizes around the chunk's edge: 0 still makes one empty chunk, 1000 makes one, 1001 two and 3007
// four.
test.each([0, 1, CHUNK - 1, CHUNK, CHUNK + 1, 3 * CHUNK + 7])(
  "%i bytes come back",
  async (size) => {
    const { content, read, open } = await containerOf(size);
    await open();
    expect(await read(output)).toEqual(content);
  },
);

const SEALED_CHUNK = CHUNK + 16;
/**
 * 4 bytes of chunk size, 16 of salt and 16 of the key's mark.
 */
const HEAD = 36;

test.each<[string, (bytes: Uint8Array) => Uint8Array]>([
  ["a changed byte", (bytes) => bytes.with(HEAD + 5, (bytes[HEAD + 5] ?? 0) ^ 1)],
  ["a missing end", (bytes) => bytes.slice(0, HEAD + SEALED_CHUNK)],
  [
    "swapped chunks",
    (bytes) =>
      new Uint8Array([
        ...bytes.slice(0, HEAD),
        ...bytes.slice(HEAD + SEALED_CHUNK, HEAD + 2 * SEALED_CHUNK),
        ...bytes.slice(HEAD, HEAD + SEALED_CHUNK),
        ...bytes.slice(HEAD + 2 * SEALED_CHUNK),
      ]),
  ],
  ["a missing head", () => new Uint8Array(3)],
])("%s is noticed, and what lay at the target stays", async (_, spoil) => {
  // 2001 bytes make three chunks, so neither swapped one is the last, and only the chunk number in
  // the nonce gives them away. Cut after the first chunk, that one is opened as the last, which
  // its nonce denies.
  const { files, read, open } = await containerOf(2 * CHUNK + 1);
  await files.write(output, "before");
  await files.write(container, new Uint8Array(spoil(await read(container))));
  await expect(open()).rejects.toMatchObject({ reason: "unreadable" });
  expect(await files.readText(output)).toBe("before");
  // No half-written file may stay behind either.
  expect((await files.list("/documents")).map(({ name }) => name)).toEqual([
    "container",
    "output",
    "plain",
  ]);
});

// The mark in the head is compared before any chunk is decrypted.
test("another key is told from damage", async () => {
  const { open } = await containerOf(10);
  await expect(open("cd".repeat(32))).rejects.toMatchObject({ reason: "otherKey" });
});
