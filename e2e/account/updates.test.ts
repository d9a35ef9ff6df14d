/*
 * Checks that a locked app gives away nothing of its chats while an update comes in, and that the
 * PIN still stands before them afterwards. Ada reads Ben's message, restarts into the lock and
 * meets the update screen, a new release and a second window, and along the way the page's whole
 * HTML is searched for words that must stay hidden. The build number lives in a settings object
 * shared with the server, so the test puts it back at its end.
 */
import { APP_SETTINGS } from "@server/seed/appSettings";
import { expect, onTestFinished, test } from "vitest";
import { APP_BUILD } from "@/wire/version";
import type { Phone } from "../harness";
import { enterPin, frontScreen } from "../steps/accounts";
import { messageRow, openChat, write } from "../steps/chats";
import { openFriends } from "../steps/friends";
import { release, releaseOf } from "../steps/releases";

const SECRET = "The key is under the mat";

async function dropFile({ page }: Phone): Promise<void> {
  // The dropped file's name is one of the words searched for later, so a locked page that took the
  // file up would show it.
  await page.evaluate(() => {
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File(["x"], "note.txt", { type: "text/plain" }));
    for (const type of ["dragenter", "dragover", "drop"]) {
      document.body.dispatchEvent(
        new DragEvent(type, { dataTransfer, bubbles: true, cancelable: true }),
      );
    }
  });
}

test("an update that comes while the app is locked opens nothing, and the PIN is asked for behind it", async () => {
  const { world, ada, ben } = await openFriends();
  await openChat(ben, "Ada");
  await write(ben, SECRET);
  await openChat(ada, "Ben");
  await messageRow(ada, SECRET).waitFor();
  const { LINK_ANDROID_BUILD } = APP_SETTINGS;
  const serve = (build: string) => void Object.assign(APP_SETTINGS, { LINK_ANDROID_BUILD: build });
  // Runs after a failed test too, so a raised build number can't leak into later tests.
  onTestFinished(() => serve(LINK_ANDROID_BUILD));
  async function expectNothing(): Promise<void> {
    await dropFile(ada);
    const page = await ada.page.evaluate(() => document.documentElement.outerHTML);
    for (const word of [SECRET, "Ben", "note.txt"]) expect(page).not.toContain(word);
  }

  await ada.restart();
  await enterPin(ada, "25");
  await expectNothing();
  serve(String(Number(APP_BUILD) + 1));
  await ada.open();
  await frontScreen(ada, "UpdateScreen").waitFor();
  await expectNothing();
  // The new release, in which half a PIN isn't taken up again.
  await release(world, 2);
  serve(LINK_ANDROID_BUILD);
  await ada.tap("Update now");
  await expect.poll(() => releaseOf(ada)).toBe("Release 2");
  // Were the 25 from before the update still there, these digits would complete a four-digit
  // entry.
  await enterPin(ada, "80");
  await expectNothing();

  // An old window beside a new one.
  const second = await ada.openSecondTab();
  await second.getByText("open in another window").waitFor();
  expect(await second.evaluate(() => document.documentElement.outerHTML)).not.toContain("Ben");
  await expectNothing();
  // Takes back the 8 and the 0, so that the whole PIN starts from nothing.
  await ada.page.keyboard.press("Backspace");
  await ada.page.keyboard.press("Backspace");
  await enterPin(ada);
  await ada.sees("Ben");
});
