const BUFFER_BYTES = 1024 * 1024;

type Body = ReadableStream<Uint8Array<ArrayBuffer>>;

/** Chromium forgets a read that is under way once nothing else holds its reader, and it never ends. */
const reading = new Set<object>();

async function held<Result>(reader: object, read: Promise<Result>): Promise<Result> {
  reading.add(reader);
  try {
    return await read;
  } finally {
    reading.delete(reader);
  }
}

/** Reads into one buffer where the engine allows it: fresh ones pile up faster than they are freed. */
export function readerOf(body: Body): () => Promise<Uint8Array<ArrayBuffer> | undefined> {
  try {
    const reader = body.getReader({ mode: "byob" });
    let buffer = new ArrayBuffer(BUFFER_BYTES);
    return async () => {
      const { value, done } = await held(reader, reader.read(new Uint8Array(buffer)));
      if (done) return undefined;
      buffer = value.buffer;
      return value;
    };
  } catch {
    const reader = body.getReader();
    return async () => (await held(reader, reader.read())).value;
  }
}
