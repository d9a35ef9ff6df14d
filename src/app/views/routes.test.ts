/*
 * Drives the real navigator with short text steps and compares the resulting stack, written out as
 * one line, with the expected text. Each request goes through `handleRequest`, which changes the
 * shared `rootStack`, and `shown` reads that stack back. Because the stack, the alerts and the
 * current user outlive a test, they are put back before each one. Where the text would look the
 * same either way, the tests compare the id of the front entry, which tells a screen that was kept
 * from one that was started afresh.
 */
import { createElement } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { alertRequests, alertService, answerAlert } from "@/core/alerts";
import { openChats } from "@/core/appLock";
import { globalState } from "@/core/globalState";
import type { NavigationRequest } from "@/core/navigation";
import { prefService, prefs } from "@/core/prefs";
import { typed } from "@/core/typed";
import { device } from "@/device";
import { createBackHandlers } from "@/device/shared/backHandlers";
import { handleRequest, leaveRoute, rootStack } from "@/ui/shell/navigation/navigator";
import { StackScreen } from "@/ui/shell/navigation/StackScreen";
import { noteUnsaved } from "@/ui/shell/navigation/unsaved";
import { wireViews } from ".";

/** "push chat a": the type, then the route or count, then the key or (after "messages") a tab. */
function send(...steps: string[]): void {
  // Steps run in order and each is handled before the next, so a later step meets the stack that
  // the earlier ones left.
  for (const step of steps) {
    // A step may have fewer than three words, and the missing ones are then undefined: "goback"
    // has neither target nor extra.
    const [type, target, extra] = step.split(" ");
    // A pop carries its count in `params`, so "pop 2" becomes type pop with params 2. For the rest
    // the third word goes in twice, as key and as `params.screen`: "push chat a" needs it as the
    // key, "navigate messages Settings" as the tab.
    const request =
      type === "pop"
        ? { type, params: Number(target) }
        : { type, ...(target && { routeName: target }), key: extra, params: { screen: extra } };
    // The cast is needed because the type is plain text cut from a string, which the compiler
    // can't match to a kind of request.
    handleRequest(request as NavigationRequest);
  }
}

/**
 * An entry with tabs shows its selected tab, any other its key, and one with neither only its
 * name. Home with QrCode on top reads "messages:messages QrCode".
 */
const shown = () =>
  rootStack
    .get()
    .map(({ name, key, tabs }) => [name, tabs?.selected ?? key].filter(Boolean).join(":"))
    .join(" ");

/**
 * Used as a step of its own: without spaces in it, the whole word becomes the request's type.
 */
const BACK_KEY = "goBackFromHardwareBackButton";
const HOME = "messages:messages";

beforeEach(() => {
  // Comes before the reset, which can only put a route on the stack once the views are wired.
  wireViews();
  alertService.dismissAll();
  // With nobody signed in, the reset below opens home on the chats tab, which is what HOME stands
  // for.
  globalState.currentUser = null;
  send("reset messages");
});

// Each row is a title, the steps, and the stack they must leave. The pairs mark the limits of a
// rule: chat b takes the place of chat a when that is in front, but with Ping between them both
// stay. Likewise "pop 0" still takes one screen, and "pop 9" on two leaves the first.
test.each([
  ["a tab's name selects the tab at home", ["navigate callLogs"], "messages:callLogs"],
  ["and opens a screen elsewhere", ["push QrCode", "navigate callLogs"], `${HOME} QrCode callLogs`],
  [
    "home comes back with its tab",
    ["navigate callLogs", "push QrCode", "navigate messages"],
    "messages:callLogs",
  ],
  ["or with the one asked for", ["push QrCode", "navigate messages Settings"], "messages:Settings"],
  ["back leads to the first tab", ["navigate callLogs", BACK_KEY], HOME],
  [
    "a route in the stack is returned to",
    ["push QrCode", "push Ping", "navigate QrCode"],
    `${HOME} QrCode`,
  ],
  [
    "keys tell routes apart",
    ["push chat a", "push Ping", "push chat b"],
    `${HOME} chat:a Ping chat:b`,
  ],
  ["a known key is returned to", ["push chat a", "push Ping", "push chat a"], `${HOME} chat:a`],
  [
    "a chat's page lies on that chat, whatever is open below",
    ["push chat a", "navigate chatMedia a", "push chat b", "navigate chatMedia b"],
    `${HOME} chat:a chatMedia chat:b chatMedia`,
  ],
  [
    "a chat replaces a chat",
    ["push QrCode", "push chat a", "push groupChat g"],
    `${HOME} QrCode groupChat:g`,
  ],
  ["only once", ["push QrCode", "push chat a", "goback", "push chat b"], `${HOME} QrCode chat:b`],
  [
    "the way to a wallpaper is cleared",
    ["push chat a", "push chatViewDetails", "push SelectWallpaper", "push chat a"],
    `${HOME} chat:a`,
  ],
  ["pop counts", ["push QrCode", "push Ping", "push email", "pop 2"], `${HOME} QrCode`],
  ["pop takes at least one", ["push QrCode", "push Ping", "pop 0"], `${HOME} QrCode`],
  ["pop spares the first", ["push QrCode", "pop 9", "goback"], HOME],
  ["poptotop", ["push QrCode", "push Ping", "poptotop"], HOME],
  ["replace", ["push QrCode", "replace Ping"], `${HOME} Ping`],
  ["a route that isn't registered", ["push PostFeed"], HOME],
])("%s", (_, steps, expected) => {
  send(...steps);
  expect(shown()).toBe(expected);
});

test("the way home from a chat stops at a page with something unsaved, which no chat clears away", () => {
  send("push groupChat g", "push groupDetailModal");
  // The mark is set on groupDetailModal, the front entry at this point. `noteUnsaved` hands back
  // the function that lifts it, which runs when the test ends, even if it fails, so that no later
  // test meets the mark.
  onTestFinished(noteUnsaved(rootStack.get().at(-1)?.id ?? 0));
  // Neither the new chat nor the first poptotop may remove the marked page, so the way home ends
  // there.
  send("push SelectWallpaper", "push groupChat h", "poptotop");
  expect(shown()).toBe(`${HOME} groupChat:g groupDetailModal`);
  // The mark still holds, but the page is now in front itself, and a second request does leave it.
  send("poptotop");
  expect(shown()).toBe(HOME);
});

test("a chat that was swiped away doesn't take the screen below with it, nor does a second tap", () => {
  send("push QrCode", "push chat a");
  // Read before leaving, since afterwards the last entry is QrCode and its id would be the wrong
  // one.
  const id = rootStack.get().at(-1)?.id ?? 0;
  leaveRoute(id);
  // The id is gone from the stack by now, so this must change nothing; taking the front entry
  // instead would remove QrCode.
  leaveRoute(id);
  send("push chat b");
  expect(shown()).toBe(`${HOME} QrCode chat:b`);
});

test("a reset starts a screen afresh, but never the key change that is under way", () => {
  // A function rather than a value, as the front entry has to be read anew after each reset.
  const frontId = () => rootStack.get().at(-1)?.id;
  const home = frontId();
  send("reset messages");
  // `shown` would give the same text before and after, so only the id proves that home was begun
  // again.
  expect(frontId()).not.toBe(home);

  // This first reset comes from another route and so does start the screen. The second asks for
  // what is already in front, and the id must stay, as `neverRestarted` in its row demands.
  send("reset DoNotCloseModal");
  const keyChange = frontId();
  send("reset DoNotCloseModal");
  expect(frontId()).toBe(keyChange);
});

// What counts is the prefilled number. The last row adds a callback but names the same person, so
// the form and what was typed into it must stay.
test.each([
  ["for another person", { prefilledNumber: "590213846" }, true],
  ["for nobody", undefined, true],
  ["for the same person", { prefilledNumber: "482905317", callback() {} }, false],
])("a form that was begun for somebody, asked for %s", (_, params, startsAfresh) => {
  const routeName = "searchByYarvoNumber";
  const frontId = () => rootStack.get().at(-1)?.id;
  // Goes past `send`, whose steps can carry no params but a screen.
  handleRequest({ type: "navigate", routeName, params: { prefilledNumber: "482905317" } });
  const form = frontId();
  handleRequest({ type: "navigate", routeName, params });
  // In all three cases one form lies on home: a fresh start replaces the old form and doesn't pile
  // a second one on it.
  expect(shown()).toBe(`${HOME} searchByYarvoNumber`);
  expect(frontId() !== form).toBe(startsAfresh);
});

test("a newcomer starts on Contacts, and back from there asks before it closes the app", async () => {
  globalState.currentUser = "482905317";
  openChats("482905317", typed("2580"));
  // The setting's name ends in the user's number, so it marks this one account as new.
  prefService.setSetting("ONBOARDING_V1_NEW_USER_482905317", true);
  const closed = vi.fn();
  device.screen.onKillApp(closed);

  // The reset is sent again because the one before the test ran with nobody signed in. Home is
  // then asked for by name, and back must still lead to the newcomer's first tab without a
  // question.
  send("reset messages", "navigate messages", BACK_KEY);
  expect(shown()).toBe("messages:friendsNRequests");
  expect(alertRequests.get()).toEqual([]);

  send(BACK_KEY);
  // The last button is the one that agrees to close. If no question had come up, the loop would do
  // nothing and the check below would fail.
  for (const question of alertRequests.get()) answerAlert(question, question.buttons.at(-1));
  // Polled because the app needn't be closed by the time the answer returns.
  await expect.poll(() => closed).toHaveBeenCalledOnce();

  // The first contact has been added: from now on the chats are home.
  prefs.ONBOARDING_V1_NEW_USER.of("482905317").remove();
  // No reset in between: the first tab is worked out when back is pressed, so the removed setting
  // takes effect at once.
  send("navigate Settings", BACK_KEY);
  expect(shown()).toBe("messages:messages");
});

// These are the two rows with `isDark` in routes.ts; a further one belongs in this list too.
test.each(["QuonCaution", "QrCamera"])(
  "%s, dark in both themes, doesn't slide in as a white page",
  (name) => {
    send(`push ${name}`);
    const route = rootStack.get().at(-1);
    // `at` may give undefined, and the throw narrows the type for the lines below.
    if (!route) throw new Error("No screen");
    // `as const` keeps "front" as that exact word; it would otherwise widen to any string and no
    // longer fit the prop.
    const place = {
      position: "front",
      isFirst: false,
      backHandlers: createBackHandlers(),
    } as const;
    // A static render runs no effects and doesn't wait for lazy code, so the dark mark has to be
    // there from the first frame, before the screen's own code has loaded.
    expect(renderToStaticMarkup(createElement(StackScreen, { route, ...place }))).toContain(
      'data-theme="dark"',
    );
  },
);
