import { device } from "@/device";
import type { OkReply } from "@/wire/records/account";
import { ApiError } from "../errors";
import { accountInRecord, assertStillCurrent, uploadClient } from "../requests/clients";
import type { HttpRequest } from "../requests/http";
import { path } from "../requests/path";
import { accepted, filledText } from "../requests/reply";
import { post, sendRenewing } from "../requests/userForms";

const UPLOAD_BASE_DEADLINE_MS = 30_000;
/** The slowest line on which an upload is still waited for: 8 kB a second. */
const SLOWEST_BYTES_PER_MS = 8;
/**
 * The time for uploading a message's file, which is ended earlier once it stands still. The server
 * waits no longer.
 */
const LONGEST_UPLOAD_MS = 60 * 60_000;

export interface Picture {
  mime: string;
  /** Of the local file. */
  path: string;
}

type Following = Pick<HttpRequest, "onProgress" | "signal">;

interface Upload extends Following, Pick<HttpRequest, "deadlineMs"> {
  role: "api" | "fileUploader";
  path: string;
  file: Picture | Blob;
  partName: string;
  fileName: string;
}

async function read({ path, mime }: Picture): Promise<Blob> {
  const content = await device.files.read(path);
  return content.slice(0, content.size, mime);
}

export async function upload({
  role,
  file,
  partName,
  fileName,
  ...request
}: Upload): Promise<unknown> {
  const account = accountInRecord();
  if (!account) throw new ApiError("signed-out", "Nobody is signed in");
  const content = file instanceof Blob ? file : await read(file);
  assertStillCurrent(account);

  const body = new FormData();
  body.append(partName, content, fileName);
  const deadlineMs = UPLOAD_BASE_DEADLINE_MS + Math.ceil(content.size / SLOWEST_BYTES_PER_MS);
  return sendRenewing(() => uploadClient(role), { deadlineMs, ...request, method: "POST", body });
}

interface FileAttempt {
  /** A digest that names the message among the account's. */
  message: string;
  /** Counts up with each try. The server removes the files of earlier ones unless they have been sent. */
  attempt: number;
}

/** Uploads a message's encrypted file as it is; `data` is its address. */
export function uploadMediaFile(
  file: Blob,
  { message, attempt }: FileAttempt,
  following: Following,
): Promise<OkReply<string>> {
  const answer = upload({
    role: "fileUploader",
    path: path`aws/uploadfile?message=${message}&attempt=${attempt}`,
    file,
    partName: "file",
    fileName: "file",
    deadlineMs: LONGEST_UPLOAD_MS,
    ...following,
  });
  return accepted(answer, filledText);
}

function uploadPicture(endpoint: string, file: Picture): Promise<OkReply<string>> {
  const partName = `${accountInRecord()}_profile`;
  const fileName = `${partName}.jpg`;
  return accepted(upload({ role: "api", path: endpoint, file, partName, fileName }), filledText);
}

/** `data` is the new picture's address; the one at `currentUrl` is removed. */
export const uploadProfilePicture = (picture: Picture, currentUrl = "") =>
  uploadPicture(path`aws/uploadprofile?url=${currentUrl}`, picture);

export const uploadGroupProfilePicture = (picture: Picture, currentUrl = "") =>
  uploadPicture(path`aws/groupprofile?url=${currentUrl}`, picture);

/** Uploads a log unencrypted. `data` is an address under which only the support finds it. */
export function uploadDebugFile(filePath: string): Promise<OkReply<string>> {
  const fileName = filePath.split("/").at(-1) ?? "";
  const answer = upload({
    role: "fileUploader",
    path: "aws/errorfiles",
    file: { path: filePath, mime: "text/plain" },
    partName: `${fileName.split(".")[0]} `,
    fileName: filePath,
  });
  return accepted(answer, filledText);
}

export const deleteS3Files = (files: readonly string[]) => accepted(post("aws/delete", { files }));

export const removeProfilePicture = () => accepted(post("aws/removep"));
