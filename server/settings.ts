import { readFileSync } from "node:fs";
import { resolve } from "node:path";
import { z } from "zod";
import { LAYOUT_SLOTS } from "@/wire/enums";
import { KEPT_FILE_DAYS } from "@/wire/files";
import { isUserNumber } from "@/wire/numbers";
import { type CallSettings, callVariables, isTurnWhole, readCallSettings } from "./callSettings";
import { FORMER_LIMITS, LIMITS, type LimitName, variableOf } from "./limits";
import { isHostEntry, KNOWN_HOSTS } from "./push/hosts";
import { createAddressReader } from "./security/address";
import { DAY, MINUTE } from "./time";

/** The server can't start, and the message tells its operator what to do about it. */
export class StartError extends Error {}

function whole(least: number, most: number) {
  const error = `expected a whole number from ${least} to ${most}`;
  return z.coerce.number({ error }).int({ error }).min(least, { error }).max(most, { error });
}

const moment = z
  .string()
  .refine(
    (text) => /T.*(Z|[+-]\d\d:\d\d)$/.test(text) && !Number.isNaN(Date.parse(text)),
    'expected a time like "2026-03-16T22:00+01:00"',
  );

const UNITS = ["", "K", "M", "G", "T"];

/** As people write them: "50G" is 50 times 1024³. */
const bytes = z.string().transform((text, context) => {
  const [, digits = "", unit = ""] = /^(\d+) ?([KMGT]?)i?B?$/i.exec(text) ?? [];
  const size = Number(digits) * 1024 ** UNITS.indexOf(unit.toUpperCase());
  if (!digits || !Number.isSafeInteger(size)) {
    context.addIssue('expected a number of bytes, or a size like "50G"');
  }
  return size;
});
const webAddress = z.url({ protocol: /^https?$/ });

const proxyList = z.string().transform((text, context) => {
  const proxies = text.split(",").map((entry) => entry.trim());
  try {
    createAddressReader(proxies);
  } catch {
    context.addIssue('expected addresses, ranges or "loopback", joined by commas');
  }
  return proxies;
});

const quonList = z.string().transform((text, context) => {
  const quons = text.split(",").map((entry) => entry.replace(/\s/g, ""));
  if (!quons.every(isUserNumber)) context.addIssue("expected Quons, joined by commas");
  return quons;
});

const pushHosts = z.string().transform((text, context) => {
  const hosts = text === "none" ? [] : text.split(",").map((entry) => entry.trim());
  if (!hosts.every(isHostEntry)) {
    context.addIssue('expected hosts like "push.example.org" or "*.example.org", joined by commas');
  }
  return hosts;
});

/** Strict, so that a misspelt limit isn't believed to be in force. */
const limitVariables = z.strictObject(
  Object.fromEntries(
    Object.keys(LIMITS).map((name) => [
      variableOf(name),
      (/bytes/i.test(name) ? bytes : whole(0, Number.MAX_SAFE_INTEGER)).optional(),
    ]),
  ),
);

const variables = z
  .object({
    ...callVariables,
    YARVO_PORT: whole(0, 65_535).default(4600),
    YARVO_HOST: z.string().default("127.0.0.1"),
    YARVO_DATA: z.string().default(".data"),
    YARVO_SITE: z.string().default("dist"),
    YARVO_PUBLIC_URL: webAddress.optional(),
    YARVO_TLS_CERT: z.string().optional(),
    YARVO_TLS_KEY: z.string().optional(),
    YARVO_HASH_COST: whole(4, 20).default(15),
    YARVO_UPLOAD_MB: whole(1, 10_000).default(200),
    YARVO_MEDIA_DAYS: whole(1, 3650).default(KEPT_FILE_DAYS),
    YARVO_GROUP_SECRET: z
      .string()
      .regex(/^[0-9a-f]{64}$/i, "expected 64 hex digits")
      .optional(),
    YARVO_LINKED_DEVICES: whole(0, 100).default(4),
    YARVO_TRUSTED_PROXIES: proxyList.default([]),
    YARVO_LIMITS_OFF: z.enum(["address", "all"]).optional(),
    YARVO_SUPPORT_EMAIL: z.email("expected an email address").optional(),
    YARVO_SUPPORT_TEAM: quonList.default([]),
    YARVO_MAIL_URL: webAddress.optional(),
    YARVO_TRANSLATE_URL: webAddress.optional(),
    YARVO_PUSH_HOSTS: pushHosts.default(KNOWN_HOSTS),
    YARVO_TUTORIALS: z.string().optional(),
    YARVO_LAYOUTS: z.string().optional(),
    YARVO_MAINTENANCE_AT: moment.optional(),
    YARVO_MAINTENANCE_MINUTES: whole(1, 10_000).default(30),
  })
  .refine((env) => !env.YARVO_TLS_CERT === !env.YARVO_TLS_KEY, {
    path: ["YARVO_TLS_CERT"],
    error: "set it together with YARVO_TLS_KEY",
  })
  .refine(isTurnWhole, {
    path: ["YARVO_TURN_URLS"],
    error: "set it together with YARVO_TURN_SECRET",
  });

const tutorialList = z.array(
  z.object({
    category: z.enum(["features", "chats", "calling", "settings", "privacy"]),
    url: webAddress,
    title: z.string(),
    description: z.string().default(""),
  }),
);

/** The app itself judges the trees. */
const layoutsBySlot = z.partialRecord(
  z.enum(LAYOUT_SLOTS),
  z.looseObject({
    id: z.string(),
    version: z.int(),
    root: z.looseObject({ type: z.string() }),
  }),
);

export interface Settings {
  /** 0 takes any free port. */
  port: number;
  host: string;
  dataFolder: string;
  /** The built app; null serves the interface alone. */
  siteFolder: string | null;
  /** The origin in links and file addresses; null means localhost on our port. */
  publicUrl: string | null;
  tls: { certFile: string; keyFile: string } | null;
  /** Secrets are hashed with 2^hashCost rounds of scrypt. */
  hashCost: number;
  uploadLimitBytes: number;
  /** How long a message's file waits for the devices that haven't fetched it. */
  mediaLifeMs: number;
  /** Seals the groups' private keys, in 64 hex digits. Null takes the one in the data folder. */
  groupSecret: string | null;
  linkedDeviceLimit: number;
  /** Only these are believed when they say whom they forward. */
  trustedProxies: string[];
  /** The limits that differ from their defaults. They hold whatever `limitsOff` says. */
  limits: Partial<Record<LimitName, number>>;
  /** For tests and benchmarks, where a crowd comes from one address. */
  limitsOff: "address" | "all" | null;
  /** Where people write for help; null has the app name the `support` of its host. */
  supportEmail: string | null;
  /** The accounts of those who answer for the support. Every app marks them as official. */
  supportTeam: string[];
  mailUrl: string | null;
  translateUrl: string | null;
  /** Where pushes may go. */
  pushHosts: string[];
  tutorials: z.output<typeof tutorialList>;
  layouts: z.output<typeof layoutsBySlot>;
  maintenance: { startsAt: number; minutes: number } | null;
  calls: CallSettings;
  log(line: string): void;
  /** For what no caller and no other service is to blame for. */
  reportFault(what: string, error: unknown): void;
}

function parse<Values>(shape: z.ZodType<Values>, given: [string, unknown][]): Values {
  const parsed = shape.safeParse(Object.fromEntries(given));
  if (parsed.success) return parsed.data;
  const faults = parsed.error.issues.map(({ path, message }) => [...path, message].join(": "));
  throw new StartError(`A setting can't be used. ${faults.join("; ")}`);
}

function readList<Shape extends z.ZodType>(what: string, file: string, shape: Shape) {
  try {
    return shape.parse(JSON.parse(readFileSync(file, "utf8")));
  } catch (error) {
    throw new StartError(`The ${what} in ${file} can't be used. ${String(error)}`);
  }
}

function readLimits(given: [string, unknown][]): Settings["limits"] {
  const former = FORMER_LIMITS.map(variableOf);
  const values = parse(
    limitVariables,
    given.filter(([name]) => name.startsWith(variableOf("")) && !former.includes(name)),
  );
  return Object.fromEntries(Object.keys(LIMITS).map((name) => [name, values[variableOf(name)]]));
}

/**
 * A full disk fails everybody over and over, and the log may lie on it. Strangers cause lines, too, as many as they like.
 * So the same is told once a minute.
 */
function onceAMinute(tell: (line: string) => void): (line: string) => void {
  const told = new Set<string>();
  let startedAt = 0;
  return (line) => {
    if (Math.abs(Date.now() - startedAt) > MINUTE) {
      told.clear();
      startedAt = Date.now();
    }
    if (told.has(line)) return;
    told.add(line);
    tell(line);
  };
}

function createFaultLog(): Settings["reportFault"] {
  const tell = onceAMinute(console.error);
  return (what, error) => tell(`${what} failed: ${error instanceof Error ? error.stack : error}`);
}

/** Of the tests and benchmarks, which may share our environment. */
const SETTINGS_OF_TESTS = ["YARVO_CHROMIUM", "YARVO_FIREFOX"];

/** Variables that look like ours and do nothing. Only a misspelt limit keeps the server from starting. */
export function unknownSettings(environment: Record<string, string | undefined>): string[] {
  const known = [...Object.keys(variables.shape), ...Object.keys(limitVariables.shape)];
  const isKnown = new Set([...known, ...SETTINGS_OF_TESTS]);
  return Object.keys(environment).filter((name) => /^YARVO_/.test(name) && !isKnown.has(name));
}

/** An empty variable counts as not set. `YARVO_SITE=none` serves no app. */
export function readSettings(environment: Record<string, string | undefined>): Settings {
  const given = Object.entries(environment).filter(([, value]) => value);
  const env = parse(variables, given);
  return {
    port: env.YARVO_PORT,
    host: env.YARVO_HOST,
    dataFolder: resolve(env.YARVO_DATA),
    siteFolder: env.YARVO_SITE === "none" ? null : resolve(env.YARVO_SITE),
    publicUrl: env.YARVO_PUBLIC_URL ? new URL(env.YARVO_PUBLIC_URL).origin : null,
    tls:
      env.YARVO_TLS_CERT && env.YARVO_TLS_KEY
        ? { certFile: env.YARVO_TLS_CERT, keyFile: env.YARVO_TLS_KEY }
        : null,
    hashCost: env.YARVO_HASH_COST,
    uploadLimitBytes: env.YARVO_UPLOAD_MB * 1024 * 1024,
    mediaLifeMs: env.YARVO_MEDIA_DAYS * DAY,
    groupSecret: env.YARVO_GROUP_SECRET ?? null,
    linkedDeviceLimit: env.YARVO_LINKED_DEVICES,
    trustedProxies: env.YARVO_TRUSTED_PROXIES,
    limits: readLimits(given),
    limitsOff: env.YARVO_LIMITS_OFF ?? null,
    supportEmail: env.YARVO_SUPPORT_EMAIL ?? null,
    supportTeam: env.YARVO_SUPPORT_TEAM,
    mailUrl: env.YARVO_MAIL_URL ?? null,
    translateUrl: env.YARVO_TRANSLATE_URL ?? null,
    pushHosts: env.YARVO_PUSH_HOSTS,
    tutorials: env.YARVO_TUTORIALS ? readList("tutorials", env.YARVO_TUTORIALS, tutorialList) : [],
    layouts: env.YARVO_LAYOUTS ? readList("layouts", env.YARVO_LAYOUTS, layoutsBySlot) : {},
    maintenance: env.YARVO_MAINTENANCE_AT
      ? { startsAt: Date.parse(env.YARVO_MAINTENANCE_AT), minutes: env.YARVO_MAINTENANCE_MINUTES }
      : null,
    calls: readCallSettings(env, env.YARVO_HOST),
    log: onceAMinute(console.log),
    reportFault: createFaultLog(),
  };
}
