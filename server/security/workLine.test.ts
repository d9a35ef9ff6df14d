/*
 * Checks that short work isn't held up by long work in the line, and that long work still gets its
 * turn. Time is simulated: durations are reported with `noteTook`, from which the line has to
 * learn who and what takes long. `longestWait` plays whole crowds against Bob on a clock of its
 * own, while the later tests set up single cases by hand and look at the order of serving.
 */
import { expect, test } from "vitest";
import { createWorkLine, GREETING } from "./workLine";

interface Crowd {
  count: number;
  /** In milliseconds, what each of them has done, over and over. */
  work: readonly number[];
  /** From the end of one to the next. */
  pause?: number;
  isBehindOneAddress?: boolean;
  /**
   * Gives a new account name at each turn, so that nothing learnt about an account helps the line.
   */
  isEverNew?: boolean;
}

/** Has Bob write now and then beside the crowds. Gives how long he has waited at most, in milliseconds. */
function longestWait(own: number, ...crowds: readonly Crowd[]) {
  const line = createWorkLine<() => void>();
  let [now, names] = [0, 0];
  // The clock moves when the task is run, not when it is added, so whatever is served before Bob
  // lengthens his wait.
  const take = (path: string[], ms: number, then: () => void) =>
    line.add(path, () => {
      now += ms;
      line.noteTook(path, ms);
      then();
    });
  const awaited = crowds.flatMap((crowd, of) =>
    Array.from({ length: crowd.count }, (_, index) => ({
      name: `${of} ${index}`,
      crowd,
      at: 0,
      done: 0,
    })),
  );
  let writesAt = 10_000;
  let saidAt = 0;
  let longest = 0;
  while (now < 40_000) {
    for (const one of awaited) {
      if (one.at > now) continue;
      // Out of the round until the task has run, so each of the crowd has one task waiting at a
      // time.
      one.at = Number.POSITIVE_INFINITY;
      const { work, pause = 0, isBehindOneAddress, isEverNew } = one.crowd;
      const network = isBehindOneAddress ? "Bob's" : one.name;
      const account = isEverNew ? `${names++}` : one.name;
      take([network, account, "word"], work[one.done++ % work.length] ?? 0, () => {
        one.at = now + pause;
      });
    }
    if (writesAt <= now) {
      saidAt = now;
      writesAt = Number.POSITIVE_INFINITY;
      take(["Bob's", "Bob", "word"], own, () => {
        // At first nobody is known for anything.
        if (saidAt > 20_000) longest = Math.max(longest, now - own - saidAt);
        writesAt = now + 200;
      });
    }
    const next = line.takeFirst();
    if (next) next();
    else now += 1;
  }
  // If Bob is never served, `longest` stays 0 and the test would pass. So a wait that is still
  // going on counts up to now.
  const isStillWaiting = writesAt === Number.POSITIVE_INFINITY;
  return isStillWaiting ? Math.max(longest, now - saidAt) : longest;
}

/**
 * One round of these takes 120 × 8 = 960 ms and one of the next 1400 × 8 = 11,200 ms, so taking
 * plain turns would miss the limit of 20 ms by far.
 */
const MANY_ADDRESSES: Crowd = { count: 120, work: [8] };
const ONE_ADDRESS: Crowd = { count: 1400, work: [8], isBehindOneAddress: true };
const WRITERS: Crowd = { count: 1000, work: [0.3], pause: 1000 };

test.each<[string, number, ...Crowd[]]>([
  ["at many addresses have much to do", 20, MANY_ADDRESSES],
  ["behind his address have much to do", 20, ONE_ADDRESS],
  ["there do something long now and then", 20, { ...ONE_ADDRESS, pause: 10_000 }],
  [
    "there have something long between short ones",
    200,
    { ...ONE_ADDRESS, work: [0.4, 0.4, 0.4, 0.4, 0.4, 8] },
  ],
  ["there are somebody else each time", 20, { ...ONE_ADDRESS, isEverNew: true }],
  ["there do short things without end", 800, { ...ONE_ADDRESS, work: [0.3] }],
  ["write too, and a few have much to do", 50, WRITERS, { count: 20, work: [20] }],
])("whoever writes a few words waits for little where hundreds %s", (_, most, ...crowds) => {
  expect(longestWait(0.3, ...crowds)).toBeLessThan(most);
});

// Now Bob has the long work, of 20 ms. A round of the others takes 36 ms in the first case and 960
// ms in the second, so he may be passed over for some rounds, but not without end.
test.each<[string, number, Crowd]>([
  ["short", 250, { count: 120, work: [0.3] }],
  ["long", 2000, MANY_ADDRESSES],
])("nor does long work wait for good where others have %s work without end", (_, most, crowd) => {
  expect(longestWait(20, crowd)).toBeLessThan(most);
});

test("whose words a pause of the machine's hits now and then still waits for nobody's long work", () => {
  const line = createWorkLine<string>();
  const bob = ["Bob's", "Bob", "word"];
  // Ten of the thousand take 30 ms, the last among them. An estimate that followed the latest or
  // the longest would take Bob for slow, though his mean is about 0.6 ms.
  for (let word = 1; word <= 1000; word++) line.noteTook(bob, word % 100 === 0 ? 30 : 0.3);
  const crowd = Array.from({ length: 100 }, (_, index) => [`${index}`, `${index}`, "word"]);
  for (const path of crowd) line.noteTook(path, 8);
  for (const path of crowd) line.add(path, "long");
  line.add(bob, "Bob's");
  expect([line.takeFirst(), line.takeFirst()]).toContain("Bob's");
});

test("nor does whoever has just come wait for it, be it that such a pause hit his first word", () => {
  const line = createWorkLine<string>();
  // Ada's words show the line that a `word` is short, which is all it can know of Bob when he
  // first comes.
  for (let word = 1; word <= 10; word++) line.noteTook(["Ada's", "Ada", "word"], 0.3);
  const crowd = Array.from({ length: 100 }, (_, index) => [`${index}`, `${index}`, "group word"]);
  for (const path of [...crowd, ...crowd, ...crowd]) line.noteTook(path, 8);
  for (const path of crowd) line.add(path, "long");
  const bob = ["Bob's", "Bob", "word"];
  // The 30 ms are noted after Bob's first word was served, so it is the second that must not
  // suffer for them. The three rounds serve 30 tasks, too few to use up the long ones.
  for (const took of [30, 0.3, 0.3]) {
    line.add(bob, "Bob's");
    const served = Array.from({ length: 10 }, line.takeFirst);
    expect(served).toContain("Bob's");
    line.noteTook(bob, took);
  }
});

test("nor does he wait for all that was taken to be long, and proved short at the end of its commit", () => {
  const line = createWorkLine<string>();
  const bob = ["Bob's", "Bob", "word"];
  const crowd = Array.from({ length: 20 }, (_, index) => [`${index}`, `${index}`, "group word"]);
  line.noteTook(bob, 0.3);
  for (const path of crowd) line.noteTook(path, 8);
  for (const path of crowd) line.noteTook(path, 8);
  const commit = Array.from({ length: 10 }, () => crowd).flat();
  // These 200 are served before their durations are known. At the 8 ms expected of them they would
  // come to 1600 ms, but they prove to be 20 ms in all. Bob, who joins before that is noted,
  // mustn't pay for the difference.
  for (const path of commit) {
    line.add(path, "tiny");
    line.takeFirst();
  }
  line.add(bob, "Bob's");
  for (const path of commit) line.noteTook(path, 0.1);
  for (const path of crowd) for (let count = 0; count < 10; count++) line.add(path, "long");
  expect(Array.from({ length: 10 }, line.takeFirst)).toContain("Bob's");
});

test("long greetings without end take no more of the time than short words do", () => {
  const line = createWorkLine<string[]>();
  const add = (path: string[]) => line.add(path, path);
  const names = Array.from({ length: 300 }, (_, index) => `${index}`);
  for (const name of names) line.noteTook([name, name, "word"], 0.3);
  for (const name of names) for (const what of ["word", GREETING]) add([name, name, what]);
  let greetings = 0;
  // Only words count towards the end. All 300 take 90 ms, as much as four or five greetings of 20
  // ms, so fewer than ten leaves some room.
  for (let words = 0; words < names.length; ) {
    const path = line.takeFirst() ?? [];
    const isGreeting = path.includes(GREETING);
    line.noteTook(path, isGreeting ? 20 : 0.3);
    if (isGreeting) greetings += 1;
    else words += 1;
  }
  expect(greetings).toBeLessThan(10);
});

test("thousands of short pieces of the server's own are soon done where many accounts have work without end", () => {
  const line = createWorkLine<string>();
  const paths = Array.from({ length: 1000 }, (_, index) => [`${index}`, `${index}`, "word"]);
  for (const path of paths) for (let count = 0; count < 20; count++) line.add(path, "word");
  for (const path of paths) line.noteTook(path, 0.3);
  // The empty path stands for the server itself. With one turn among 1000 accounts, it would get
  // about ten of the 10,000 servings below, but it has to get 5000.
  for (let count = 0; count < 5000; count++) line.add([], "own");
  const served = Array.from({ length: 10_000 }, line.takeFirst);
  expect(served.filter((task) => task === "own")).toHaveLength(5000);
});
