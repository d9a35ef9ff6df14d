/*
 * Checks three kinds of server settings against their shapes and stores them: call settings in the
 * call state, link texts in the preferences, and the media session through `setMediaSession`. Each
 * function parses before it stores, so a malformed payload throws and leaves the old values whole.
 */
import * as z from "zod/mini";
import { EListners } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";
import { setMediaSession } from "@/core/media/transfers";
import { prefs } from "@/core/prefs";
import { callState } from "@/core/state/calls";

const text = z.optional(z.string());
/**
 * Takes numbers sent as text too: "640" becomes 640, while "wide" fails the whole payload.
 */
const amount = z.coerce.number();

const callSettings = z.object({
  token: z.object({
    iceServers: z.array(
      z.object({
        urls: z.union([z.string(), z.array(z.string())]),
        username: text,
        credential: text,
      }),
    ),
    iceTransportPolicyAndroid: z.nullish(z.enum(["all", "relay"])),
    videoDimensions: z.nullish(z.object({ dimWidth: amount, dimHeight: amount })),
    videoFramRate: z.nullish(z.object({ frValue: amount })),
    videoBitRate: z.nullish(z.object({ brValue: amount })),
    videoResolution: z.nullish(z.object({ rsValue: amount })),
    type: z.nullish(z.string()),
  }),
});

/**
 * Both texts are required: if one is missing, neither is stored.
 */
const linkTexts = z.object({ linkText: z.string(), groupLinkTextV2: z.string() });

const mediaSession = z.object({
  secretAccessKey: text,
  accessKeyId: text,
  sessionToken: text,
  bucketName: text,
  folderName: text,
  expiration: z.optional(z.union([z.string(), z.number()])),
});

/** A setting that the server leaves out keeps its value. */
export function storeCallSettings(payload: unknown): void {
  const { token } = callSettings.parse(payload);
  const held = callState.get();
  // `??` keeps the held value for null or a missing field, and `||` does so for an empty `type` as
  // well. `PC_CONFIG` is the exception: it is built anew, and a missing policy becomes "all", not
  // the one held before.
  callState.set({
    PC_CONFIG: {
      iceServers: token.iceServers,
      iceTransportPolicy: token.iceTransportPolicyAndroid ?? "all",
    },
    streamWidth: token.videoDimensions ?? held.streamWidth,
    streamFrameRate: token.videoFramRate ?? held.streamFrameRate,
    streamMaxBitrate: token.videoBitRate ?? held.streamMaxBitrate,
    streamResolutionScale: token.videoResolution ?? held.streamResolutionScale,
    iceServerType: token.type || held.iceServerType,
  });
  // Comes after the state is set, so that a listener reads the new settings.
  emitLocalEvent(EListners.isSocketConnected, null);
}

export function storeLinkTexts(payload: unknown): void {
  const { linkText, groupLinkTextV2 } = linkTexts.parse(payload);
  prefs.SHARE_URL_TEXT.set(linkText);
  prefs.GROUP_LINK_INVITE_TEXT.set(groupLinkTextV2);
}

export function storeMediaSession(payload: unknown): Promise<void> {
  // A malformed payload throws at once instead of rejecting; `start` copes with both.
  return setMediaSession(mediaSession.parse(payload));
}
