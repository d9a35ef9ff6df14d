import { createReadStream } from "node:fs";
import { Readable } from "node:stream";
import type { FastifyReply, FastifyRequest } from "fastify";

export const OPAQUE_BYTES = "application/octet-stream";

/** Files share the app's origin, so a browser must never take one for a page or a script. */
export function asInertFile(reply: FastifyReply, contentType: string): FastifyReply {
  return reply.headers({
    "Content-Type": contentType,
    "Content-Disposition": contentType === OPAQUE_BYTES ? "attachment" : "inline",
    "Content-Security-Policy": "default-src 'none'; sandbox",
    "X-Content-Type-Options": "nosniff",
  });
}

/** What the request asks for of a file of this size, in one piece. Nothing means all of it. */
function partAsked(range: string | undefined, size: number) {
  const [, first, last] = /^bytes=(\d+)-(\d*)$/.exec(range ?? "") ?? [];
  if (first === undefined) return undefined;
  const start = Number(first);
  const end = Math.min(last ? Number(last) : size, size - 1);
  return start <= end ? { start, end } : undefined;
}

interface StoredFile {
  path: string;
  size: number;
  /** Names this very content. */
  tag: string;
}

/** Sends parts too, so that a broken download can go on where it stopped. */
export function sendInParts(
  reply: FastifyReply,
  { method, headers }: Pick<FastifyRequest, "method" | "headers">,
  { path, size, tag }: StoredFile,
): FastifyReply {
  reply.header("Accept-Ranges", "bytes").header("ETag", `"${tag}"`);
  if (method === "HEAD") return reply.header("Content-Length", size).send(Readable.from([]));
  const part = partAsked(headers.range, size);
  if (!part) return reply.header("Content-Length", size).send(createReadStream(path));
  return reply
    .code(206)
    .header("Content-Range", `bytes ${part.start}-${part.end}/${size}`)
    .header("Content-Length", part.end - part.start + 1)
    .send(createReadStream(path, part));
}

const SIGNATURES = [
  ["image/png", /^89504e470d0a1a0a/],
  ["image/jpeg", /^ffd8ff/],
  ["image/gif", /^474946383[79]61/],
  ["image/webp", /^52494646.{8}57454250/],
] as const;

/** Judged by the bytes, since the type a client names is only a claim. */
export function pictureTypeOf(bytes: Buffer): string | undefined {
  const start = bytes.subarray(0, 12).toString("hex");
  return SIGNATURES.find(([, signature]) => signature.test(start))?.[0];
}
