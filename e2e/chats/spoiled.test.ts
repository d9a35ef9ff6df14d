import { expect, test } from "vitest";
import type * as SpoiledProbe from "../probes/spoiled.probe";
import { messageRow, messageRows, openChat, write } from "../steps/chats";
import { openFriends } from "../steps/friends";
import { isInSight } from "../steps/reading";

test("a chat opens and scrolls, whatever a friend's app has put into its messages", async () => {
  const probe = new URL("../probes/spoiled.probe.ts", import.meta.url);
  const { ada, ben, bens } = await openFriends({ probe });
  await openChat(ada, "Ben");
  await write(ada, "The first");
  await ada.probe<typeof SpoiledProbe>().sendSpoiled(bens);
  await write(ada, "The last");
  await openChat(ben, "Ada");
  await messageRow(ben, "The last").waitFor();
  const first = messageRows(ben).filter({ hasText: "The first" });
  await expect
    .poll(async () => {
      await ben.page.getByTestId("chatList").press("PageUp");
      return (await first.count()) > 0 && isInSight(first);
    })
    .toBe(true);
});
