import type { FastifyInstance } from "fastify";
import type { Settings } from "../settings";
import { DAY, SECOND } from "../time";

const STRICT = `max-age=${(365 * DAY) / SECOND}`;

/**
 * Whoever has been here once asks for this name by HTTPS alone: somebody on the wire could hand out another app, into
 * which the PIN would be typed. Names of this machine are left out, since other servers on it share them.
 */
export function requireHttps(app: FastifyInstance, { tls, publicUrl }: Settings): void {
  if (!tls && !publicUrl?.startsWith("https:")) return;
  app.addHook("onRequest", async ({ hostname }, reply) => {
    if (!/(^|\.)localhost$/i.test(hostname)) reply.header("Strict-Transport-Security", STRICT);
  });
}
