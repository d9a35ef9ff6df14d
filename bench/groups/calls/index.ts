import { createWorld } from "../../../e2e/harness/world";
import { register } from "../../../e2e/steps/accounts";
import { addFriend } from "../../../e2e/steps/friends";
import { type Measure, median, repeat } from "../../figure";

const RUNS = 5;
const RING_GOAL_MS = 1000;
const CONNECT_GOAL_MS = 500;

export const measure: Measure = async () => {
  const world = await createWorld({ probe: new URL("./probe.ts", import.meta.url) });
  try {
    const [ada, ben] = await Promise.all([
      world.phone("phone-a", { tone: 440 }),
      world.phone("phone-b", { tone: 1000 }),
    ]);
    const [adas, bens] = await Promise.all([register(ada, "Ada"), register(ben, "Ben")]);
    await addFriend(ada, { name: "Ben", number: bens });
    await addFriend(ben, { name: "Ada", number: adas }, { askBack: false });
    const [caller, callee] = [ada, ben].map((phone) => phone.probe<typeof import("./probe")>());
    if (!caller || !callee) throw new Error("There should be two phones");
    await Promise.all([caller.watchConnections(), callee.watchConnections()]);

    const timings = await repeat(RUNS, async () => {
      const bare = await caller.connectBare();
      await Promise.all([caller.awaitPicture(), callee.awaitPicture()]);
      const [pressedAt, shownAt] = await Promise.all([caller.press(bens), callee.cardShownAt()]);
      const acceptedAt = await callee.accept();
      const pictures = await Promise.all([caller.pictureShownAt(), callee.pictureShownAt()]);
      await caller.hangUp();
      // A second press within two seconds is ignored.
      await ada.page.waitForTimeout(2000);
      return { bare, ring: shownAt - pressedAt, connect: Math.max(...pictures) - acceptedAt };
    });

    const ring = median(timings.map((it) => it.ring));
    const connect = median(timings.map((it) => it.connect));
    const bare = median(timings.map((it) => it.bare));
    return [
      {
        name: "calls.ring",
        value: ring,
        unit: "ms",
        goal: { text: `at most ${RING_GOAL_MS} ms`, isMet: ring <= RING_GOAL_MS },
      },
      {
        name: "calls.connect",
        value: connect,
        unit: "ms",
        bare,
        goal: {
          text: `bare and ${CONNECT_GOAL_MS} ms at most`,
          isMet: connect <= bare + CONNECT_GOAL_MS,
        },
      },
    ];
  } finally {
    await world.close();
  }
};
