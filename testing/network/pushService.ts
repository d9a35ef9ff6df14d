/** A browser's push service, as the server sees it, and the browser that opens what arrives. */
import {
  createDecipheriv,
  createECDH,
  createPublicKey,
  hkdfSync,
  randomBytes,
  verify,
} from "node:crypto";
import { once } from "node:events";
import { createServer, type IncomingMessage } from "node:http";
import { buffer } from "node:stream/consumers";
import { z } from "zod";

const SALT_BYTES = 16;
const TAG_BYTES = 16;
/** Padding may follow this byte. */
const END_OF_RECORD = 2;

const dataShape = z.record(z.string(), z.string());
const claimsShape = z.object({ aud: z.string(), exp: z.number(), sub: z.string() });

export interface ArrivedPush {
  data: Record<string, string>;
  ttl: number;
  topic: string;
  /** The body as it lay on the push service. */
  sealed: string;
}

/** Resolves with the key of the server that signed the request, which must be meant for `origin`. */
function signerOf({ headers }: IncomingMessage, origin: string): string {
  const [, token = "", key = ""] =
    /^vapid t=(\S+), ?k=(\S+)$/.exec(headers.authorization ?? "") ?? [];
  const [head, claims = "", signature = ""] = token.split(".");
  const point = Buffer.from(key, "base64url");
  const [x, y] = [point.subarray(1, 33), point.subarray(33)].map((it) => it.toString("base64url"));
  const publicKey = createPublicKey({ format: "jwk", key: { kty: "EC", crv: "P-256", x, y } });
  const isSigned = verify(
    "sha256",
    Buffer.from(`${head}.${claims}`),
    { key: publicKey, dsaEncoding: "ieee-p1363" },
    Buffer.from(signature, "base64url"),
  );
  const { aud } = claimsShape.parse(JSON.parse(Buffer.from(claims, "base64url").toString()));
  if (!isSigned || aud !== origin) throw new Error("The push isn't signed for this service");
  return key;
}

/** A browser that has subscribed. */
function createSubscriber() {
  const pair = createECDH("prime256v1");
  pair.generateKeys();
  const auth = randomBytes(16);
  return {
    keys: { p256dh: pair.getPublicKey("base64url"), auth: auth.toString("base64url") },

    /** Decrypts a single record, as RFC 8188 and RFC 8291 describe. */
    open(body: Buffer): string {
      const salt = body.subarray(0, SALT_BYTES);
      const sender = body.subarray(21, 21 + body.readUInt8(20));
      const derive = (secret: Uint8Array, by: Uint8Array, info: string | Buffer, length: number) =>
        Buffer.from(hkdfSync("sha256", secret, by, info, length));
      const parties = Buffer.concat([Buffer.from("WebPush: info\0"), pair.getPublicKey(), sender]);
      const shared = derive(pair.computeSecret(sender), auth, parties, 32);
      const key = derive(shared, salt, "Content-Encoding: aes128gcm\0", 16);
      const nonce = derive(shared, salt, "Content-Encoding: nonce\0", 12);
      const record = body.subarray(21 + sender.length);
      const cipher = createDecipheriv("aes-128-gcm", key, nonce);
      cipher.setAuthTag(record.subarray(-TAG_BYTES));
      const text = Buffer.concat([cipher.update(record.subarray(0, -TAG_BYTES)), cipher.final()]);
      return text.subarray(0, text.lastIndexOf(END_OF_RECORD)).toString();
    },
  };
}

export interface PushAnswer {
  status: number;
  headers?: Record<string, string>;
}

export interface PushServiceOptions {
  /**
   * The service's answer, or just its status, called once for each push. If this never resolves, the
   * service never answers.
   */
  answer?: () => number | PushAnswer | Promise<number | PushAnswer>;
}

/** Takes the pushes for phones that subscribe here. */
export async function openPushService({ answer = () => 201 }: PushServiceOptions = {}) {
  const subscribers = new Map<string, ReturnType<typeof createSubscriber>>();
  const arrived: (ArrivedPush & { phone: string; signer: string })[] = [];
  const server = createServer(async (request, response) => {
    const phone = request.url?.slice(1) ?? "";
    const body = await buffer(request);
    const text = subscribers.get(phone)?.open(body) ?? "{}";
    arrived.push({
      phone,
      signer: signerOf(request, origin),
      data: dataShape.parse(JSON.parse(text)),
      ttl: Number(request.headers.ttl),
      topic: String(request.headers.topic),
      sealed: body.toString("latin1"),
    });
    const given = await answer();
    const { status, headers } = typeof given === "number" ? { status: given } : given;
    response.writeHead(status, { Location: `${origin}/elsewhere`, ...headers }).end();
  }).listen(0, "127.0.0.1");
  await once(server, "listening");
  const address = server.address();
  const origin = `http://127.0.0.1:${typeof address === "object" && address ? address.port : 0}`;

  return {
    origin,
    arrived,
    /** What a browser gives the app: its push token. */
    subscribe(phone: string): string {
      const subscriber = createSubscriber();
      subscribers.set(phone, subscriber);
      return JSON.stringify({ endpoint: `${origin}/${phone}`, keys: subscriber.keys });
    },
    to: (phone: string) => arrived.filter((push) => push.phone === phone).map(({ data }) => data),
    async close(): Promise<void> {
      server.closeAllConnections();
      server.close();
    },
  };
}

export type TestPushService = Awaited<ReturnType<typeof openPushService>>;
