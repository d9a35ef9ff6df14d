import { isIP } from "node:net";
import { networkInterfaces } from "node:os";
import { z } from "zod";

/** How calls find their way, as part of the server's settings. */
export interface CallSettings {
  /** New calls run in the phones' call services, which outlive a lost line. */
  isServiceOn: boolean;
  /** Phones never learn each other's addresses; every call costs the relay its traffic. */
  isRelayOnly: boolean;
  /** A relay elsewhere that shares a secret with us; null starts the built-in one. */
  outsideRelay: { urls: string[]; secret: string } | null;
  /** 0 takes any free port. */
  relayPort: number;
  /** Where the built-in relay listens, and where phones reach it. */
  relayAddress: string;
}

const turnUrls = z.string().transform((text, context) => {
  const urls = text.split(",").map((url) => url.trim());
  if (!urls.every((url) => /^turns?:[^\s?]+(\?transport=(udp|tcp))?$/.test(url))) {
    context.addIssue('expected addresses like "turn:relay.example.org:3478", joined by commas');
  }
  return urls;
});

export const callVariables = {
  YARVO_CALL_SERVICE: z.enum(["on", "off"]).default("on"),
  YARVO_CALLS_VIA: z.enum(["any", "relay"]).default("any"),
  YARVO_TURN_URLS: turnUrls.optional(),
  YARVO_TURN_SECRET: z.string().optional(),
  YARVO_RELAY_PORT: z.coerce.number().int().min(0).max(65_535).default(0),
  YARVO_RELAY_ADDRESS: z.ipv4().optional(),
};

type CallVariables = z.infer<z.ZodObject<typeof callVariables>>;

export const isTurnWhole = (env: Pick<CallVariables, "YARVO_TURN_URLS" | "YARVO_TURN_SECRET">) =>
  !env.YARVO_TURN_URLS === !env.YARVO_TURN_SECRET;

/** Phones elsewhere can't use the address of a server that listens everywhere. */
function addressFor(host: string): string {
  if (host === "localhost" || host === "::1") return "127.0.0.1";
  if (isIP(host) === 4 && host !== "0.0.0.0") return host;
  const addresses = Object.values(networkInterfaces()).flatMap((it) => it ?? []);
  const outward = addresses.find(({ family, internal }) => family === "IPv4" && !internal);
  return outward?.address ?? "127.0.0.1";
}

export function readCallSettings(env: CallVariables, host: string): CallSettings {
  const { YARVO_TURN_URLS: urls, YARVO_TURN_SECRET: secret } = env;
  return {
    isServiceOn: env.YARVO_CALL_SERVICE === "on",
    isRelayOnly: env.YARVO_CALLS_VIA === "relay",
    outsideRelay: urls && secret ? { urls, secret } : null,
    relayPort: env.YARVO_RELAY_PORT,
    relayAddress: env.YARVO_RELAY_ADDRESS ?? addressFor(host),
  };
}
