/** All that a press in a server's layout can do. What isn't allowed does nothing. */

import { apiService } from "@/api";
import { showMessage } from "@/core/alerts";
import { logFailure } from "@/core/debugLog";
import { parseUrl } from "@/core/helpers/urls";
import { navigationEmit, Screens } from "@/core/navigation";
import { isKeyOf } from "@/core/theme/isKeyOf";
import { device } from "@/device";
import { showProfile } from "@/services/contacts/showProfile";
import { numberFrom } from "@/wire/fields";
import { isRecord } from "@/wire/json";
import { isUserNumber } from "@/wire/numbers";
import { textOf } from "./bindings";
import type { BannerEvent } from "./reports";

/**
 * Each callback is optional, and an action whose callback is absent does nothing.
 */
export interface SlotActionCallbacks {
  emit?(event: string, payload: unknown): void;
  dismiss?(days?: number): void;
  track?(event: BannerEvent, action?: string): void;
}

type ServerAction = Record<string, unknown>;
type Runner = (action: ServerAction, callbacks: SlotActionCallbacks) => unknown;

const TOAST_MS = 2000;

const ALLOWED_ROUTES = [
  Screens.chatViewDetails,
  Screens.groupDetailModal,
  Screens.newFeatures,
  Screens.Tutorials,
  Screens.NotificationSettingPage,
  Screens.themeModal,
] as const;

/**
 * Asks the URL parser, which also finds a host behind a backslash, a blank or a tab. An address
 * that names a host can't stay under two different ones.
 */
function isRelative(url: unknown): url is string {
  // "users/x" resolves under both origins and passes. "//one.invalid/evil" stays under the first
  // but leaves the second, so it is refused. The schemes differ as well, because "HTTP:x" counts
  // as relative to an http base only.
  const staysUnder = (origin: string) =>
    typeof url === "string" && parseUrl(url, origin)?.origin === origin;
  return staysUnder("https://one.invalid") && staysUnder("http://other.invalid");
}

/**
 * `onSuccess` runs inside the `try`, so a follow-up that throws is logged and leads to `onError`
 * too. What `onError` throws goes on to the caller.
 */
async function callApi(action: ServerAction, callbacks: SlotActionCallbacks): Promise<void> {
  const { url, method, body } = action;
  if (!isRelative(url)) return;
  try {
    // Only the exact text "POST" posts; with anything else the request is a GET and `body` is
    // dropped.
    await (method === "POST" ? apiService.post(url, body ?? {}) : apiService.get(url));
    await runAction(action.onSuccess, callbacks);
  } catch (error) {
    logFailure("A layout's request", error);
    await runAction(action.onError, callbacks);
  }
}

const RUNNERS = {
  navigate({ screen, params }) {
    // `find` returns the listed constant rather than the server's text, so the branches below deal
    // with allowed screens only. "reversePin" finds nothing and ends here.
    const routeName = ALLOWED_ROUTES.find((route) => route === screen);
    if (!routeName) return;
    const given = isRecord(params) ? params : undefined;
    if (routeName === Screens.groupDetailModal) {
      // A missing id, a list or a record becomes "" here, so the screen is still given a text.
      const groupId = textOf(given?.groupId);
      navigationEmit({ type: "navigate", routeName, params: { groupId } });
    } else if (routeName === Screens.chatViewDetails) {
      const otherUserNumber = textOf(given?.otherUserNumber);
      if (isUserNumber(otherUserNumber)) showProfile({ otherUserNumber });
    } else navigationEmit({ type: "navigate", routeName, params: given });
  },
  openUrl({ url }) {
    if (typeof url === "string" && url.startsWith("https://")) device.links.openURL(url);
  },
  // `||` rather than `??`: a duration that comes out as 0 also falls back to 2000 ms.
  toast: ({ message, duration }) =>
    showMessage(textOf(message), "neutral", { durationMs: numberFrom(duration) || TOAST_MS }),
  // Days may come as text: "7" is passed on as 7, and missing days as 0.
  dismiss: ({ days }, { dismiss }) => dismiss?.(numberFrom(days)),
  api: callApi,
  emit: ({ event, payload }, { emit }) => emit?.(textOf(event), payload),
  async sequence({ actions }, callbacks) {
    // Each step is awaited before the next, so a step that throws ends the sequence. Steps go
    // through `runAction` again, which lets sequences nest and skips steps of an unknown type.
    for (const step of Array.isArray(actions) ? actions : []) await runAction(step, callbacks);
  },
} satisfies Record<string, Runner>;

export async function runAction(
  action: unknown,
  callbacks: SlotActionCallbacks = {},
): Promise<void> {
  // The type must be a key of `RUNNERS` itself; an inherited name such as "constructor" is turned
  // away.
  if (!isRecord(action) || !isKeyOf(RUNNERS, action.type)) return;
  const run: Runner = RUNNERS[action.type];
  await run(action, callbacks);
}

/** A dismissal is reported as such, not as a tap. */
export function pressAction(action: unknown, callbacks: SlotActionCallbacks): Promise<void> {
  // The tap is reported before the action runs, so it counts even if the action then fails.
  if (isRecord(action) && action.type !== "dismiss") callbacks.track?.("tap", textOf(action.type));
  return runAction(action, callbacks);
}
