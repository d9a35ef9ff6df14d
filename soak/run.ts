/*
 * Plays random deeds of several people on a stage of phones and a server, strikes them with
 * faults, and compares what the phones hold with what the deeds should have left. Each round
 * strikes its faults amid the deeds, mends those that last, waits until no work is left, and then
 * compares. The deeds gather in one journal for each chat, from which differences works out the
 * expected state. Steps run one after another, so the journal's order is the order of the deeds.
 * The first round that finds anything ends the run.
 */
import { setTimeout as delay } from "node:timers/promises";
import { withDeadline } from "@/core/async/deadline";
import { createCompany } from "./company";
import { FAULTS, type Fault } from "./faults";
import { type Deed, differences } from "./model";
import { createRandom } from "./random";
import { type Chat, onStage, type Person, type Stage } from "./stage";
import { TRAFFIC, type Traffic } from "./traffic";

/**
 * The deed that the fault strikes is one of these, so seven more follow it.
 */
const DEEDS_FOR_EACH_FAULT = 8;
/** So many faults pass between two comparisons. An erased chat would hide what went wrong before. */
const FAULTS_IN_A_ROUND = 3;
const LONGEST_PAUSE_MS = 1500;
/** Half of this time must be enough for a file whose download has stalled twice on dead connections. */
const STEP_DEADLINE_MS = 180_000;

export interface SoakOptions {
  seed: number;
  faults: number;
  traffic?: readonly Traffic[];
  /** Gets the journal, line by line. */
  log(line: string): void;
}

/** A queue is read before the one that it feeds, so nothing slips through between two reads. */
async function unfinished({ people, server }: Stage): Promise<string[]> {
  const ofPhones = people.map(async ({ name, hands }) =>
    (await hands.unfinished()).map((work) => `${name} has yet to ${work}`),
  );
  const outgoing = (await Promise.all(ofPhones)).flat();
  return [...outgoing, ...server.waiting().map((item) => `The server still keeps ${item}`)];
}

/** Waits until all is finished, and gives what never was. */
async function settle(stage: Stage): Promise<string[]> {
  // A whole verdict must fit into one step's deadline. Giving up after half of it leaves time to
  // compare, and what is unfinished is reported by name.
  const deadline = performance.now() + STEP_DEADLINE_MS / 2;
  for (;;) {
    const left = await unfinished(stage);
    if (left.length === 0 || performance.now() > deadline) return left;
    await delay(100);
  }
}

async function play(
  stage: Stage,
  { seed, faults, log, traffic = TRAFFIC }: SoakOptions,
): Promise<string[]> {
  const { people, server, pair, group } = stage;
  const chats = [pair, group].map((chat) => ({ ...chat, deeds: [] as Deed[] }));
  // Two streams: what a phone holds depends on timing, and must not shift the faults of a seed.
  const [fate, random] = [createRandom(seed), createRandom(-seed - 1)];
  const nextFault = fate.deck(FAULTS);
  // A row of weight 3 lies in the deck three times, so it comes up three times before the deck is
  // dealt afresh.
  const nextTraffic = fate.deck(
    traffic.flatMap((row) => Array.from({ length: row.weight }, () => row)),
  );
  let step = 0;
  // Until a deed has been timed, a fault strikes without delay.
  let lastDeedMs = 0;

  function note(text: string): string {
    const line = `${String(step).padStart(4)} at ${Date.now()}  ${text}`;
    log(line);
    return line;
  }

  // If the last timed deed took 200 ms and the draw is 35, the fault strikes after 70 ms.
  async function strike(fault: Fault, victim: Person): Promise<void> {
    // Anywhere inside the deed that has just begun, however fast the machine is.
    await delay((lastDeedMs * fate.below(100)) / 100);
    note(`⚡ ${victim.name} meets ${fault.name}`);
    await fault.strike(victim, stage);
  }

  const company = createCompany(group, note);

  const takesPart = (person: Person, { name, people: members }: Chat) =>
    members.includes(person) && (name !== group.name || company.mayAct(person));

  async function act(person: Person, during?: Fault): Promise<void> {
    const { name, number: me, hands } = person;
    const open = chats.filter((chat) => takesPart(person, chat));
    // Somebody who has no chat to act in is still struck, because round will mend the fault
    // afterwards in any case.
    if (open.length === 0) return during && strike(during, person);
    const chat = fate.pick(open);
    const { chatId, admins } = chat;
    const members = [...new Set(chat.people.map(({ number }) => number))];
    const { messages: held } = await hands.history(chatId);
    // The step and the card are used up even when the row has no plan for this moment.
    const plan = nextTraffic().plan({ step: ++step, random, chatId, me, members, admins, held });
    const begun = performance.now();
    // An error is expected only under a fault that interrupts. Then nobody knows whether the deed
    // counted, so it is kept as in doubt. Any other error ends the run.
    const doing = plan?.perform(hands).catch((error: unknown) => {
      if (!during?.interrupts) throw error;
      return "inDoubt" as const;
    });
    const [outcome] = await Promise.all([doing, during && strike(during, person)]);
    // Without a plan, or when the message had gone, nothing was done and nothing enters the
    // journal.
    if (!plan || !outcome) return;
    // A deed under a fault may take far longer, so it doesn't serve as the measure for the next
    // strike.
    if (!during) lastDeedMs = performance.now() - begun;
    const isInDoubt = outcome === "inDoubt";
    const says = note(`${chat.name}: ${name} ${plan.says}${isInDoubt ? " (in doubt)" : ""}`);
    const deed = { ...plan, says, isInDoubt };
    chat.deeds.push(chat.name === group.name ? company.seenByAll(deed) : deed);
  }

  async function compare({ name, chatId, people: members, deeds }: (typeof chats)[number]) {
    const read = members.map(
      async ({ holder, hands }) => [holder, await hands.history(chatId)] as const,
    );
    const histories = Object.fromEntries(await Promise.all(read));
    const found = differences(deeds, histories).map((text) => `${name}: ${text}`);
    if (name !== group.name) return found;
    const wanted = company.members();
    // The lists are compared as joined text, so company.members() must be sorted as history sorts
    // its own. A member without a history counts as wrong too.
    const wrong = wanted.filter((it) => histories[it]?.members.join() !== wanted.join());
    return [...found, ...wrong.map((it) => `${it} lists ${histories[it]?.members}, not ${wanted}`)];
  }

  async function verdict(): Promise<string[]> {
    await company.endRound();
    // The phones must be at rest before they are compared, or a message still on its way would
    // count as lost.
    const restless = await settle(stage);
    const found = [
      ...restless,
      ...(await Promise.all(chats.map(compare))).flat(),
      ...people.flatMap(({ phone }) => phone.errors),
      ...server.errors,
    ];
    note(`compared: ${found.length} differences`);
    return found.map((text) => people.reduce((it, p) => it.replaceAll(p.number, p.name), text));
  }

  /** Faults overlap, and end in any order. */
  async function round(count: number): Promise<string[]> {
    const lasting: (() => Promise<void>)[] = [];
    company.beginRound();
    // Call this only while something is left to mend, since a draw below zero items gives no
    // number. The fault leaves the list before its mending begins.
    async function mendOne(): Promise<void> {
      await lasting.splice(fate.below(lasting.length), 1)[0]?.();
      await delay(fate.below(LONGEST_PAUSE_MS));
    }
    for (let struck = 0; struck < count; struck++) {
      const [fault, victim] = [nextFault(), fate.pick(people)];
      await inTime(act(victim, fault));
      if (fault.mend) {
        lasting.push(async () => {
          await fault.mend?.(victim, stage);
          note(`✓ ${victim.name} is rid of ${fault.name}`);
        });
      }
      for (let done = 1; done < DEEDS_FOR_EACH_FAULT; done++) await inTime(act(fate.pick(people)));
      if (lasting.length > 0 && fate.below(2)) await inTime(mendOne());
    }
    // What still lasts is mended before the verdict, as a phone with a lasting fault might not
    // come to rest.
    while (lasting.length > 0) await inTime(mendOne());
    return inTime(verdict());
  }

  // Seven faults make rounds of three, three and one.
  for (let left = faults; left > 0; left -= FAULTS_IN_A_ROUND) {
    const found = await round(Math.min(left, FAULTS_IN_A_ROUND));
    if (found.length > 0) return found;
  }
  return [];
}

const inTime = <Result>(work: Promise<Result>) => withDeadline(work, STEP_DEADLINE_MS, "A step");

/** Resolves with what differs at the first comparison that finds anything. */
export function soak(options: SoakOptions): Promise<string[]> {
  return onStage((stage) => play(stage, options));
}
