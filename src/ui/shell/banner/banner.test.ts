/*
 * Checks which name lines a banner draws, and when one banner stays, goes or gives way to another.
 * The first test renders the component to static markup, where no effects run. The others drive
 * `showBanner` and look at `shownBanner`, a store that outlives each test, so each of them ends
 * the banner it leaves last.
 */
import { createElement } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { expect, onTestFinished, test, vi } from "vitest";
import { watchChatInFront } from "@/core/state/chatInFront";
import { EMsgTypes } from "@/wire/enums";
import { friendProfileFrom } from "@/wire/records/friend";
import { messageFrom } from "@/wire/records/message";
import { showBanner, shownBanner } from "./banners";
import { TopNotificationComponent } from "./TopNotificationComponent";

/**
 * The name is the number as `formatNumber` spaces it, which is how the component tells that the
 * sender is unsaved.
 */
const STRANGER = { userNumber: "222333444", userName: "222 333 444", userAlias: "Ben" };
const message = messageFrom({ type: EMsgTypes.text, created: "1" });

// Despite its name, `hideQuon` is true while the number may be shown.
test.each([
  ["a stranger", { ...STRANGER, hideQuon: true }, ["Ben", "Rowers", "222 333 444"]],
  ["a stranger who hides his Quon", { ...STRANGER, hideQuon: false }, ["Ben", "Rowers"]],
  [
    "one without a name",
    { ...STRANGER, userAlias: "", hideQuon: false },
    ["", "Rowers", "222 333 444"],
  ],
  [
    "a contact who hides it",
    { ...STRANGER, userName: "Benny", hideQuon: false },
    ["Rowers", "Benny"],
  ],
])("a banner from a group names %s", (_, sender, lines) => {
  const friend = { ...friendProfileFrom(sender), groupName: "Rowers" };
  const markup = renderToStaticMarkup(createElement(TopNotificationComponent, { friend, message }));
  // Keeps the order in which the lines are drawn: alias, group, name. An empty alias still leaves
  // an empty element, hence the "" in the third case.
  const named = [...markup.matchAll(/<b class="one-line">(.*?)<\/b>/g)].map(([, line]) => line);
  expect(named).toEqual(lines);
});

test("a banner under a finger neither goes nor gives way to another", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const sender = friendProfileFrom(STRANGER);
  const request = { sender, message, image: "", durationMs: 4000, animationMs: 500 };
  const wasTapped = showBanner(request);
  const pressed = shownBanner.get();
  vi.advanceTimersByTime(3900);
  // Without the hold, the banner would go 100 ms from now. Letting go starts the full 4000 ms
  // again, not the 100 that were left.
  const letGo = pressed?.hold();
  vi.advanceTimersByTime(3900);
  expect(await showBanner(request)).toBe(false);
  expect(shownBanner.get()).toBe(pressed);
  letGo?.();
  vi.advanceTimersByTime(4000);
  expect(await wasTapped).toBe(false);
});

test("whoever taps a banner means its chat, and none that is still being read", () => {
  const sender = friendProfileFrom(STRANGER);
  function isOtherWantedOnce(wasTapped: boolean): boolean {
    // Has to be taken before the banner ends: a tap calls `noteChoice`, after which this watch
    // answers false.
    const isWanted = watchChatInFront();
    void showBanner({ sender, message, image: "", durationMs: 4000, animationMs: 500 });
    shownBanner.get()?.end(wasTapped);
    return isWanted();
  }
  expect([isOtherWantedOnce(false), isOtherWantedOnce(true)]).toEqual([true, false]);
});

test("what is written next in a group doesn't cover up that one was mentioned", () => {
  onTestFinished(() => shownBanner.get()?.end(false));
  const show = (conversationId: string, isMentioned = false) => {
    const sender = { ...friendProfileFrom(STRANGER), isMentioned };
    const written = { ...message, conversationId };
    void showBanner({ sender, message: written, image: "", durationMs: 4000, animationMs: 500 });
    return shownBanner.get()?.sender.isMentioned;
  };
  // The order counts. The second banner is refused, so the mention from the first is still read;
  // the third belongs to another chat and replaces it.
  expect([show("choir", true), show("choir"), show("rowers")]).toEqual([true, true, false]);
});
