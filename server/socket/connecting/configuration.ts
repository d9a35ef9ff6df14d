/** What phones are told of the server's settings when they connect. */
import { hash } from "node:crypto";
import { EScoketEvents, LAYOUT_SLOTS } from "@/wire/enums";
import type { Context } from "../../context";
import type { Settings } from "../../settings";
import { DAY, startOfDay } from "../../time";
import { featureFlagsFor } from "./features";

const MEDIA_SESSION_LIFE = 366 * DAY;

/** Media go through this server, so there are no credentials; the date stops the app asking. */
export const mediaSession = () => ({
  secretAccessKey: "",
  accessKeyId: "",
  sessionToken: "",
  bucketName: "",
  folderName: "",
  expiration: new Date(startOfDay() + MEDIA_SESSION_LIFE).toISOString(),
});

/** Each slot is named, as the app keeps what it was last given there until it is told of an empty one. */
function placedLayouts({ layouts }: Settings) {
  return Object.fromEntries(
    LAYOUT_SLOTS.map((slot) => [slot, layouts[slot] ? { ...layouts[slot], slot } : null]),
  );
}

/**
 * The events, by name. What has a date in it stays the same all day, so that whoever comes back needn't
 * hear all of it again.
 */
export function configurationFor({ relay, settings }: Context, account: string): object {
  return {
    [EScoketEvents.GET_TOKEN]: {
      token: {
        iceServers: relay.serversFor(account),
        // For the details that support reads out of a call.
        type: settings.calls.outsideRelay ? "outside relay" : "built-in relay",
        iceTransportPolicyAndroid: settings.calls.isRelayOnly ? "relay" : "all",
      },
    },
    ...featureFlagsFor(account, settings),
    bucketConstants: mediaSession(),
    // Empty texts leave the wording to the app, which knows the language.
    languages: { linkText: "", groupLinkTextV2: "" },
    groupCategoriesLocalized: { status: "ok", data: [] },
    [EScoketEvents.UI_LAYOUTS]: placedLayouts(settings),
  };
}

/** By the relay, of which each run of the server has its own. */
const digests = new WeakMap<Context["relay"], { day: number; digest: string }>();

/** The digest of what phones are told today, which is the same for all accounts. */
export function configurationDigest(context: Context): string {
  const day = startOfDay();
  const known = digests.get(context.relay);
  if (known?.day === day) return known.digest;
  const text = JSON.stringify(configurationFor(context, ""));
  const digest = hash("sha256", text, "base64url").slice(0, 16);
  digests.set(context.relay, { day, digest });
  return digest;
}
