/** Who has the processor next, where many wait for it. Everybody else waits while something is done. */
import { createCache } from "../cache";
import { createWaitingLine } from "./waitingLine";

/** In milliseconds. What people write to a friend takes less. */
const SHORT = 2;
/** Work up to each of these counts as equally long. */
const LENGTHS = [SHORT / 2, SHORT, SHORT * 2, Number.POSITIVE_INFINITY];
/** What takes longer tells no more of its sender than this: it may have been a pause of the machine's. */
const LONG = 6;
/** Nor does more of it count against others whose work is of the same length. */
const LONGEST = 50;
/** In milliseconds of his own work, how far back it matters what somebody has done. */
const REMEMBERED = 40;
/** Past this, whoever was served longest ago is forgotten. */
const KEPT = 100_000;

/** As this, phones are let in and greeted. Thousands may come back at once. */
export const GREETING = "A greeting";

interface Cost {
  ms: number;
  /** In milliseconds, of how much work that is the mean. */
  of: number;
  isSure: boolean;
}

/** How long the work under each path usually takes, and such work of everybody's. */
function createCosts() {
  const costs = createCache<Cost>(KEPT);

  /** A first time that was long tells little, unless it `isLikely`: it may have been held up. */
  function note(name: string, took: number, isLikely = false): void {
    const ms = Math.min(took, LONG);
    const cost = costs.get(name);
    if (!cost) costs.set(name, { ms, of: LONG, isSure: isLikely || ms <= SHORT });
    else if (!cost.isSure) Object.assign(cost, { ms: Math.min(cost.ms, ms), isSure: true });
    else {
      // Each moment counts, and not each time: a few short pieces between two long ones make nobody wait any less for those.
      const of = cost.of + ms;
      cost.ms = (cost.ms * cost.of + ms * ms) / of;
      cost.of = Math.min(of, REMEMBERED);
    }
  }

  return {
    /** Whoever is new to it is taken to be like the others, unless those take long: that says nothing of him. */
    of(path: readonly string[]): number | undefined {
      const own = costs.get(path.join(" "));
      if (own?.isSure) return own.ms;
      const others = costs.get(path.at(-1) ?? "");
      return others?.isSure && others.ms <= SHORT ? others.ms : undefined;
    },

    add(path: readonly string[], took: number): void {
      const what = path.at(-1) ?? "";
      const others = costs.get(what);
      note(path.join(" "), took, others?.isSure && others.ms > SHORT);
      note(what, took);
    },
  };
}

/** `takes` is what a piece of work there counts as until it is done, in milliseconds, and each of those counts so many times. */
const newLine = <Task>(takes: number, times = 1) => ({
  ...{ takes, times, had: 0 },
  waiting: createWaitingLine<Task>(),
});

/**
 * Each task waits under a path, as of a network, an account in it and what it is. Work of about the same length has a line, and so
 * have that of people who are new to it, greetings, and what is the server's own, which has no path and is done in order. Each
 * line has about as much of the time as the others, but that of longer work half as much as the one before it. In each, networks
 * take turns, and the accounts there. So whoever has little to do waits for none of those who have much, however many there are,
 * and those come to their end too.
 */
export function createWorkLine<Task>() {
  const own = newLine<Task>(1);
  const greetings = newLine<Task>(2);
  const unknown = newLine<Task>(LONG, 2);
  const byLength = LENGTHS.map((ms, index) => newLine<Task>(Math.min(ms, LONG), 2 ** index));
  const short = byLength.slice(0, 2);
  const all = [own, greetings, ...byLength, unknown];
  /** Of those who have just had a turn, what else is short. */
  const next: { task: Task; line: (typeof all)[number] }[] = [];
  const costs = createCosts();

  function lineFor(path: readonly string[]) {
    if (path.length === 0) return own;
    if (path.at(-1) === GREETING) return greetings;
    const ms = costs.of(path);
    return (ms && byLength[LENGTHS.findIndex((length) => ms <= length)]) || unknown;
  }

  return {
    size: () => all.reduce((size, { waiting }) => size + waiting.size(), next.length),

    /** With `isNext`, it comes next if it is short. */
    add(path: readonly string[], task: Task, isNext = false): void {
      const line = lineFor(path);
      if (isNext && short.includes(line)) next.push({ task, line });
      else line.waiting.add(path, task);
    },

    /** False when the task no longer waits there. */
    remove: (path: readonly string[], task: Task) =>
      all.some(({ waiting }) => waiting.remove(path, task)),

    takeFirst(): Task | undefined {
      const follower = next.shift();
      if (follower) {
        follower.line.had += follower.line.takes * follower.line.times;
        return follower.task;
      }
      let first: (typeof all)[number] | undefined;
      for (const line of all) {
        if (line.waiting.size() > 0 && !(first && first.had <= line.had)) first = line;
      }
      if (!first) return undefined;
      for (const line of all) {
        // Where nothing waits, nothing is owed for that later.
        if (line.waiting.size() === 0) line.had = Math.max(line.had, first.had);
        // Nor does a line owe others more than one long piece: what they had counted for until it was done may have been far more.
        line.had = Math.min(line.had, first.had + LONGEST * line.times);
      }
      first.had += first.takes * first.times;
      return first.waiting.takeFirst();
    },

    /** To be called with what it took, once a task is done that was first. */
    noteTook(path: readonly string[], ms: number): void {
      const line = lineFor(path);
      if (line === own) return;
      const more = Math.min(ms, LONGEST) - line.takes;
      // A greeting is done in many pieces, some of them the server's own. So even the shortest counts for something.
      line.had += (line === greetings ? Math.max(0, more) : more) * line.times;
      if (line !== greetings) costs.add(path, ms);
    },
  };
}
