import type { FastifyRequest } from "fastify";
import type { Context } from "../context";
import { refuse } from "../refusal";
import type { Attempt, StoredFile } from "../store/files";
import { createSpace } from "./space";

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
  attempt?: Attempt | undefined;
}

const NOT_A_FORM = { message: "Send one file as multipart form data." };

/** The bytes of the request's one file. Its name and type are the client's words, and ignored. */
async function* bytesIn(request: FastifyRequest, fileSize: number): AsyncGenerator<Uint8Array> {
  const limits = { fileSize, files: 1, fields: 10, fieldSize: 1000 };
  let isTruncated: boolean;
  // The parser would wait for ever for the end of one whose sender has gone.
  if (request.raw.destroyed) refuse("invalid_request", NOT_A_FORM);
  try {
    const { file } = (await request.file({ limits })) ?? refuse("invalid_request");
    for await (const chunk of file) yield chunk;
    isTruncated = file.truncated;
  } catch {
    refuse("invalid_request", NOT_A_FORM);
  }
  if (isTruncated) refuse("file_too_large");
}

export function createUploads(context: Context) {
  const { accounts, files } = context.store;
  const withSpace = createSpace(context, {
    ofAccount: "fileBytes",
    inAll: "fileBytesInAll",
    ...files,
  });

  return ({ account, address, request }: Uploader, { kind, largest, typeOf, attempt }: Upload) => {
    const announced = Number(request.headers["content-length"] ?? largest);
    function typeInTime(start: Buffer): string {
      // A closed account's files are gone, and nothing would remove one that comes later.
      if (!accounts.findOpen(account)) refuse("not_allowed");
      return typeOf(start);
    }
    const file = { owner: account, kind, ...attempt };
    return withSpace({ account, address, size: Math.min(announced, largest) }, (fitting) =>
      files.add(file, fitting(bytesIn(request, largest)), typeInTime),
    );
  };
}
