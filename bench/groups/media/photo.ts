/*
 * Times a photo sent from one phone to another through the app's screens, and compares it with the
 * same work done plainly. Each run starts its watches, acts on the screen, and then reads the
 * moments that the watches give. The plain upload and download follow within the same run, on the
 * same two phones. A first run goes uncounted, and the medians of the rest make the figure.
 */
import { createWorld } from "../../../e2e/harness/world";
import { register } from "../../../e2e/steps/accounts";
import { openChat } from "../../../e2e/steps/chats";
import { addFriend } from "../../../e2e/steps/friends";
import { attach } from "../../../e2e/steps/picking";
import { type Measure, median, repeat } from "../../figure";

type Probe = typeof import("./photo.probe");

const RUNS = 3;
const GOAL_FACTOR = 2.5;
const PREVIEW = '[data-testid="modal_ChatImageModal"]';

/** A photo is scaled as it is picked, so that wait counts too; the time in the preview doesn't. */
export const measurePhoto: Measure = async () => {
  const world = await createWorld({ probe: new URL("./photo.probe.ts", import.meta.url) });
  try {
    const [ada, ben] = await Promise.all([world.phone("phone-a"), world.phone("phone-b")]);
    const [adas, bens] = await Promise.all([register(ada, "Ada"), register(ben, "Ben")]);
    await addFriend(ada, { name: "Ben", number: bens });
    await addFriend(ben, { name: "Ada", number: adas }, { askBack: false });
    await Promise.all([openChat(ada, "Ben"), openChat(ben, "Ada")]);
    const [sender, receiver] = [ada.probe<Probe>(), ben.probe<Probe>()];
    // The photo is made in the sender's page, which keeps it for the plain upload, and comes here
    // as Base64 to be picked as a file. Both sides thus start from the same bytes.
    const buffer = Buffer.from(await sender.makePhoto(), "base64");

    async function sendOne(isFirst = false) {
      // The watches are started before the photo is picked, because they report only what happens
      // after they begin.
      const previewing = Promise.all([
        sender.whenNext("change"),
        sender.whenDrawn(`${PREVIEW} img`),
      ]);
      await attach(ada, "Photos", [{ name: "photo.jpg", mimeType: "image/jpeg", buffer }]);
      const [pickedAt, previewedAt] = await previewing;
      // This notice is expected once, in the first preview. Later runs don't look for it.
      if (isFirst) await ada.tap(/can be opened only once/);
      const sending = Promise.all([
        sender.whenNext("click"),
        receiver.whenDrawn('[data-testid="messageRow"] img[src^="blob:"]'),
      ]);
      await ada.page.locator(PREVIEW).getByRole("button", { name: "Send", exact: true }).click();
      const [pressedAt, drawnAt] = await sending;
      // The next run waits for a new image in the preview, so this one has to be gone first.
      await ada.page.locator(PREVIEW).waitFor({ state: "detached" });
      const plain = await sender.sendPlainly();
      const bare = plain.ms + (await receiver.drawPlainly(plain.address));
      // Two spans are added: picked at 0 and previewed at 400, then pressed at 900 and drawn at
      // 1500, gives 400 + 600 = 1000 ms. The 500 ms in between are left out.
      return { ms: previewedAt - pickedAt + drawnAt - pressedAt, bare };
    }

    // The first loads the screens and the workers.
    await sendOne(true);
    const timings = await repeat(RUNS, sendOne);
    const value = median(timings.map(({ ms }) => ms));
    const bare = median(timings.map((timing) => timing.bare));
    const goal = { text: `at most ${GOAL_FACTOR} times bare`, isMet: value <= bare * GOAL_FACTOR };
    return [{ name: "media.photo", value, unit: "ms", bare, goal }];
  } finally {
    await world.close();
  }
};
