import { createWorld } from "../../../e2e/harness/world";
import { register } from "../../../e2e/steps/accounts";
import type { Measure } from "../../figure";
import { heapMegabytes } from "../chat/heap";
import { SLOW_FRAME_MS, scrollBack } from "../chat/scroll";

const PICTURES = 500;
const FIRST_PICTURES = 50;
/** The list must not run out before the count is reached. */
const SPARE = 60;
const GOAL_GROWTH = 1.5;

export const measureList: Measure = async () => {
  const world = await createWorld({ probe: new URL("./list.probe.ts", import.meta.url) });
  try {
    const [ada, ben] = await Promise.all([world.phone("phone-a"), world.phone("phone-b")]);
    const [, bens] = await Promise.all([register(ada, "Ada"), register(ben, "Ben")]);
    await ben.stop();
    const probe = ada.probe<typeof import("./list.probe")>();
    await probe.addContact(bens, "Ben");
    await probe.seedPictures(bens, PICTURES + SPARE);
    await probe.openChatWith(bens);

    await scrollBack(ada, FIRST_PICTURES);
    const bare = await heapMegabytes(ada);
    // Of all the pictures, the first ones included.
    const { frames, jumps } = await scrollBack(ada, PICTURES);
    const heap = await heapMegabytes(ada);
    if ((await probe.drawnPictures()) === 0) throw new Error("The list shows no picture");

    const slow = (100 * frames.filter((ms) => ms > SLOW_FRAME_MS).length) / frames.length;
    return [
      {
        name: "media.slowFrames",
        value: slow,
        unit: "%",
        goal: { text: `at most 1 %, with no jump (${jumps} seen)`, isMet: slow <= 1 && !jumps },
      },
      {
        name: "media.heap",
        value: heap,
        unit: "MB",
        bare,
        goal: { text: `at most ${GOAL_GROWTH} times bare`, isMet: heap <= GOAL_GROWTH * bare },
      },
    ];
  } finally {
    await world.close();
  }
};
