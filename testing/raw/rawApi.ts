import { randomUUID } from "node:crypto";
import { z } from "zod";
import { createHash, passwordDigest } from "@/wire/digest";
import { isRecord } from "@/wire/json";

const replySchema = z.object({ status: z.string(), data: z.unknown() });

export interface RawReply {
  /** "ok", "error", or "401". */
  status: string;
  data: unknown;
}

/** A device that speaks plain HTTP, for what the app's own client would never send. */
export interface RawDevice {
  udid: string;
  token: string;
  /** `endpoint` is like "POST users/login"; a path without a leading slash is under /v9/api. */
  ask(endpoint: string, body?: object): Promise<RawReply>;
  /** The text at `path` in the data of a reply that must be "ok". */
  read(endpoint: string, body?: object, ...path: string[]): Promise<string>;
}

export interface RawPerson extends RawDevice {
  number: string;
  /** The digests that the app would send. */
  pin: string;
  password: string;
  /** Like `read`, with the password that requests need which open a way into the account. */
  change(endpoint: string, body?: object): Promise<string>;
}

const RAW_PIN = "1234";

export async function pinPair(digits: string): Promise<string> {
  const reversed = [...digits].reverse().join("");
  return JSON.stringify({ PIN: await createHash(digits), RPIN: await createHash(reversed) });
}

/** A server, and the network address from which it is to be called. */
interface Line {
  url: string;
  address?: string;
}

export async function openRawDevice({ url, address }: Line): Promise<RawDevice> {
  const device: RawDevice = {
    udid: randomUUID(),
    token: "",
    async ask(endpoint, body) {
      const [method = "", path = ""] = endpoint.split(" ");
      const isJson = body !== undefined && !(body instanceof FormData);
      const response = await fetch(url + (path.startsWith("/") ? path : `/v9/api/${path}`), {
        method,
        // A connection kept open would be dead after the server restarts.
        headers: {
          Connection: "close",
          Authorization: `Bearer ${device.token}`,
          ...(address && { "X-Forwarded-For": address }),
          ...(isJson && { "Content-Type": "application/json" }),
        },
        body: body instanceof FormData ? body : JSON.stringify(body),
      });
      const reply = replySchema.parse(await response.json());
      return response.ok ? reply : { ...reply, status: String(response.status) };
    },
    async read(endpoint, body, ...path) {
      const { status, data } = await device.ask(endpoint, body);
      if (status !== "ok") throw new Error(`${endpoint}: ${status} ${JSON.stringify(data)}`);
      return String(path.reduce((value, key) => (isRecord(value) ? value[key] : undefined), data));
    },
  };
  device.token = await device.read("POST auth/device", { udid: device.udid });
  return device;
}

export async function signUpRaw(
  server: Line,
  userName = "Ada",
  publicKey = `key of ${userName}`,
): Promise<RawPerson> {
  const device = await openRawDevice(server);
  const number = await device.read("POST numbers/allocate", {}, "userNumber");
  const password = await passwordDigest(number, RAW_PIN);
  const registration = {
    userNumber: number,
    userName,
    publicKey,
    password,
    pin: await pinPair(RAW_PIN),
    pinStatus: "FOUR",
    deviceModel: `${userName}'s phone`,
  };
  device.token = await device.read("POST users/register", registration, "authToken");
  const person: RawPerson = Object.assign(device, {
    number,
    password,
    pin: await createHash(RAW_PIN),
    change: (endpoint: string, body?: object) =>
      device.read(endpoint, { CurrentPassword: person.password, ...body }),
  });
  return person;
}

export function formWith(content: string | Uint8Array<ArrayBuffer>, name = "file.txt"): FormData {
  const form = new FormData();
  form.append("part ", new Blob([content], { type: "image/png" }), name);
  return form;
}

export const refused = (statusCode: string) => ({ status: "error", data: { statusCode } });
