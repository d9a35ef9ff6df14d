import type { FastifyRequest } from "fastify";
import type { Context } from "../context";
import { refuse } from "../refusal";
import { LEAST_SIZE, type StoredFile } from "../store/files";

export interface Uploader {
  account: string;
  address: string;
  request: FastifyRequest;
}

export interface Upload {
  kind: StoredFile["kind"];
  largest: number;
  /** Given the file's first bytes. May refuse it. */
  typeOf(start: Buffer): string;
}

const NOT_A_FORM = { message: "Send one file as multipart form data." };

/** The bytes of the request's one file. Its name and type are the client's words, and ignored. */
async function* bytesIn(request: FastifyRequest, fileSize: number): AsyncGenerator<Uint8Array> {
  const limits = { fileSize, files: 1, fields: 10, fieldSize: 1000 };
  let isTruncated: boolean;
  try {
    const { file } = (await request.file({ limits })) ?? refuse("invalid_request");
    for await (const chunk of file) yield chunk;
    isTruncated = file.truncated;
  } catch {
    refuse("invalid_request", NOT_A_FORM);
  }
  if (isTruncated) refuse("file_too_large");
}

/** Room is set aside before a byte is read, so that uploads sent together can't all fit. */
export function createUploads({ store: { files }, limiter }: Context) {
  const underWay = new Set<{ account: string; size: number }>();

  const setAside = (account?: string) =>
    [...underWay]
      .filter((upload) => !account || upload.account === account)
      .reduce((sum, { size }) => sum + size, 0);

  return async ({ account, address, request }: Uploader, { kind, largest, typeOf }: Upload) => {
    const announced = Number(request.headers["content-length"] ?? largest);
    const size = Math.max(LEAST_SIZE, Math.min(announced, largest));
    limiter.hold("fileBytes", files.bytesOf(account) + setAside(account) + size);
    limiter.hold("fileBytesInAll", files.bytesInAll() + setAside() + size);
    const giveBack = limiter.spend("uploadedBytesByAddress", address, size);
    const room = { account, size };
    underWay.add(room);
    try {
      const file = await files.add({ owner: account, kind }, bytesIn(request, largest), typeOf);
      limiter.count("uploadedBytesByAddress", address, Math.max(LEAST_SIZE, file.size));
      return file;
    } finally {
      giveBack();
      underWay.delete(room);
    }
  };
}
