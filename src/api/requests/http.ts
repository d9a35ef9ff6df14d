import { parseJson } from "@/wire/json";
import { eitherSignal } from "@/wire/signals";
import { LAST_BACKUP_MS } from "@/wire/socket/moving";
import { ApiError } from "../errors";
import { joinUrl } from "./path";

const REQUEST_DEADLINE_MS = 10_000;
/** For what takes an account over: the server has its last phone back up first. */
export const TAKEOVER_DEADLINE_MS = REQUEST_DEADLINE_MS + LAST_BACKUP_MS;

/** A base URL with the headers of the moment it was built. */
export interface HttpClient {
  baseUrl: string;
  readonly headers: Readonly<Record<string, string>>;
}

export interface HttpRequest {
  method: "GET" | "POST" | "PUT" | "PATCH" | "DELETE";
  path: string;
  /** Travels as JSON, unless it is a form. */
  body?: unknown;
  deadlineMs?: number;
  /** Hears which share of a form, from 0 to 1, has been sent. */
  onProgress?: (share: number) => void;
  signal?: AbortSignal;
}

export interface HttpAnswer {
  status: number;
  text: string;
}

/** Resolves with the parsed body of a 2xx answer, `undefined` when that isn't JSON. */
export async function send(client: HttpClient, request: HttpRequest): Promise<unknown> {
  const { status, text } = await exchange(client, request);
  if (status < 200 || status > 299) throw httpError(status);
  // A network's sign-in page. It can't tell what has become of the request.
  if (text.trimStart().startsWith("<")) throw new ApiError("network", "Somebody else answered");
  return parseJson(text);
}

export function httpError(status: number): ApiError {
  return new ApiError("http", `Request failed with status code ${status}`, { status });
}

/** Resolves with any answer that arrives, whole, before the deadline. */
export async function exchange(client: HttpClient, request: HttpRequest): Promise<HttpAnswer> {
  const { method, body, onProgress, deadlineMs = REQUEST_DEADLINE_MS } = request;
  const url = joinUrl(client.baseUrl, request.path);
  const deadline = new AbortController();
  const timer = setTimeout(() => deadline.abort(), deadlineMs);
  const transfer: Transfer = {
    method,
    headers: client.headers,
    body: body instanceof FormData ? body : JSON.stringify(body),
    signal: request.signal ? eitherSignal(request.signal, deadline.signal) : deadline.signal,
  };
  try {
    return await (onProgress && typeof XMLHttpRequest === "function"
      ? transferWithProgress(url, transfer, onProgress)
      : transferPlainly(url, transfer));
  } catch (cause) {
    throw deadline.signal.aborted
      ? new ApiError("timeout", `The server didn't answer within ${deadlineMs} ms`)
      : new ApiError("network", "The server couldn't be reached", { cause });
  } finally {
    clearTimeout(timer);
    deadline.abort();
  }
}

interface Transfer {
  method: string;
  headers: Readonly<Record<string, string>>;
  body: FormData | string | undefined;
  signal: AbortSignal;
}

async function transferPlainly(url: string, transfer: Transfer): Promise<HttpAnswer> {
  // Some GETs create and delete things: none may be answered from a cache.
  const response = await fetch(url, { ...transfer, cache: "no-store" });
  return { status: response.status, text: await response.text() };
}

/** `fetch` can't tell how much of a body has left. */
function transferWithProgress(
  url: string,
  { method, headers, body, signal }: Transfer,
  onProgress: (share: number) => void,
): Promise<HttpAnswer> {
  return new Promise((resolve, reject) => {
    signal.throwIfAborted();
    const request = new XMLHttpRequest();
    request.open(method, url);
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value);
    request.upload.onprogress = ({ loaded, total }) => {
      if (total > 0) onProgress(loaded / total);
    };
    request.onload = () => resolve({ status: request.status, text: request.responseText });
    request.onerror = request.onabort = () => reject(new Error("The transfer broke off"));
    signal.addEventListener("abort", () => request.abort());
    request.send(body);
  });
}
