const BUFFER_BYTES = 1024 * 1024;

type Body = ReadableStream<Uint8Array<ArrayBuffer>>;

/** Reads into one buffer where the engine allows it: fresh ones pile up faster than they are freed. */
export function readerOf(body: Body): () => Promise<Uint8Array<ArrayBuffer> | undefined> {
  try {
    const reader = body.getReader({ mode: "byob" });
    let buffer = new ArrayBuffer(BUFFER_BYTES);
    return async () => {
      const { value, done } = await reader.read(new Uint8Array(buffer));
      if (done) return undefined;
      buffer = value.buffer;
      return value;
    };
  } catch {
    const reader = body.getReader();
    return async () => (await reader.read()).value;
  }
}
