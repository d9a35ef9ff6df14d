import { existsSync } from "node:fs";
import { join, sep } from "node:path";
import fastifyStatic from "@fastify/static";
import type { FastifyInstance, FastifyReply } from "fastify";
import { StartError } from "./settings";

function originOf(name: string, url: string): string {
  if (URL.canParse(url)) return new URL(url).origin;
  throw new StartError(`${name} can't be used: expected an address like "https://example.org".`);
}

/** Hosts that a base URL setting names; without one, the app talks to this server alone. */
function configuredOrigins(): string[] {
  const urls = Object.entries(process.env).flatMap(([name, url]) =>
    name.startsWith("VITE_YARVO_URL_") && url ? [originOf(name, url)] : [],
  );
  return [...new Set(urls)];
}

function contentSecurityPolicy(origins: string[]): string {
  const sockets = origins.map((origin) => origin.replace(/^http/, "ws"));
  const content = ["'self'", "blob:", "data:", ...origins];
  return Object.entries({
    "default-src": ["'self'"],
    "script-src": ["'self'", "'wasm-unsafe-eval'"],
    "img-src": content,
    "media-src": content,
    "connect-src": [...content, ...sockets],
    "object-src": ["'none'"],
    "base-uri": ["'none'"],
    "form-action": ["'self'"],
    "frame-ancestors": ["'none'"],
  })
    .map(([directive, sources]) => `${directive} ${sources.join(" ")}`)
    .join("; ");
}

/**
 * Serves the built app from `folder`. Its page also answers "/", which is the heartbeat.
 * `publicUrl` is this server's name in the addresses of stored files.
 */
export async function serveSite(
  app: FastifyInstance,
  folder: string,
  publicUrl: () => string,
): Promise<void> {
  if (!existsSync(join(folder, "index.html"))) {
    throw new StartError(
      `There is no built app in ${folder}. Run "npm run build", or name its folder with YARVO_SITE.`,
    );
  }
  const origins = configuredOrigins();
  await app.register(async (site) => {
    site.addHook("onSend", async (_request, reply) => {
      reply.header("Content-Security-Policy", contentSecurityPolicy([publicUrl(), ...origins]));
      reply.header("X-Content-Type-Options", "nosniff");
      reply.header("Referrer-Policy", "no-referrer");
    });
    // The service worker receives what people share with the app. Where it isn't installed yet, the
    // server doesn't read that.
    const refuseShare = async (_request: unknown, reply: FastifyReply) =>
      reply.redirect("/?share-lost", 303);
    site.post("/share", { onRequest: refuseShare }, refuseShare);
    await site.register(fastifyStatic, {
      root: folder,
      preCompressed: true,
      cacheControl: false,
      setHeaders(reply, path) {
        // What lies in assets/ is named after its content, so it never changes.
        const isNamedByContent = path.includes(`${sep}assets${sep}`);
        reply.header(
          "Cache-Control",
          isNamedByContent ? "max-age=31536000, immutable" : "no-cache",
        );
      },
    });
  });
}
