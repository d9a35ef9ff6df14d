import { X509Certificate } from "node:crypto";
import { readFileSync } from "node:fs";
import type { RequestListener, Server } from "node:http";
import { createServer, type Server as SecureServer } from "node:https";
import { type Settings, StartError } from "../settings";
import { DAY, HOUR, SECOND } from "../time";
import { HEAD_DEADLINES } from "./connections";

/** The certificate runs out while the server runs. Its file is replaced some weeks before. */
const RENEW_EVERY = HOUR;
const WARN_BEFORE = 7 * DAY;
const HANDSHAKE_WITHIN = 10 * SECOND;

/** Browsers refuse to connect, and nobody else would tell the operator why. */
function warnOfEnd(certificate: Buffer, { log }: Pick<Settings, "log">): void {
  const end = Date.parse(new X509Certificate(certificate).validTo);
  if (end - WARN_BEFORE > Date.now()) return;
  const date = new Date(end).toISOString().slice(0, 10);
  log(
    end > Date.now()
      ? `The certificate in YARVO_TLS_CERT runs out on ${date}.`
      : `The certificate in YARVO_TLS_CERT ran out on ${date}, so no browser connects.`,
  );
}

export function createTlsServer(
  { certFile, keyFile }: NonNullable<Settings["tls"]>,
  handler: RequestListener,
  settings: Pick<Settings, "log" | "reportFault">,
): Server {
  function readPair() {
    const pair = { cert: readFileSync(certFile), key: readFileSync(keyFile) };
    warnOfEnd(pair.cert, settings);
    return pair;
  }
  let server: SecureServer;
  try {
    const options = { ...HEAD_DEADLINES, handshakeTimeout: HANDSHAKE_WITHIN };
    server = createServer({ ...options, ...readPair() }, handler);
  } catch (cause) {
    const reason = cause instanceof Error ? cause.message : String(cause);
    throw new StartError(`YARVO_TLS_CERT and YARVO_TLS_KEY can't be used: ${reason}`);
  }
  const renewal = setInterval(() => {
    try {
      server.setSecureContext(readPair());
    } catch (error) {
      settings.reportFault("Reading the certificate anew", error);
    }
  }, RENEW_EVERY);
  // A server that never came to listen doesn't close, so this timer mustn't keep the process alive.
  renewal.unref();
  return server.once("close", () => clearInterval(renewal));
}
