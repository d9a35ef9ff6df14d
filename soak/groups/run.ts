/**
 * Real clients in one group, who write, edit, react and erase while they come and go, change their
 * keys and phones, and are killed. Whoever was a member must then hold what was written meanwhile.
 */

import { setTimeout as pause } from "node:timers/promises";
import { startTestServer, type TestServer } from "@testing/network/server";
import { befriend } from "@testing/phones/messenger";
import { isExpected } from "@/wire/expected";
import { type Deed, differences, type Expected, type Histories, type Presence } from "../model";
import { createRandom, type Random } from "../random";
import { changePhone, enter, historyOf, type Person } from "./people";

export interface GroupRun {
  seed: number;
  /**
   * Names are taken from NAMES, so a count above ten still gives ten people. The first is the
   * admin, and only the others come, go, get struck or lose a phone.
   */
  people: number;
  rounds: number;
  log(line: string): void;
}

const NAMES = ["Ada", "Ben", "Cleo", "Dan", "Eve", "Finn", "Gus", "Hal", "Ida", "Jon"];
const EMOJIS = ["heart", "like", "sad"] as const;
/**
 * A rest also follows the last round, whatever its number: a run of 8 rounds rests after rounds 3,
 * 6 and 8.
 */
const ROUNDS_BETWEEN_RESTS = 3;
/**
 * Limits one wait in until, the attempts of one persistently, and the time that a rest gives
 * everybody to agree.
 */
const REST_MS = 60_000;

interface Message {
  label: string;
  author: Person;
  /**
   * Empty until the author's phone has made the row. Rows are looked up by group, author and this
   * value, so wasSent and rowOf are of use only afterwards.
   */
  created: string;
  /** The server has the message, so it may be amended. */
  isSettled: boolean;
  isErased: boolean;
  /**
   * What to expect of each number before later deeds are counted. The deed of the writing starts
   * from it, and playRound reads it to find messages that may be amended.
   */
  on: Expected["on"];
}

/** Who was in the group for a whole round, and who came or went in it. */
interface Attendance {
  stable: ReadonlySet<Person>;
  moving: ReadonlySet<Person>;
}

interface Stage {
  server: TestServer;
  random: Random;
  people: Person[];
  admin: Person;
  groupId: string;
  messages: Message[];
  deeds: Deed[];
  log(line: string): void;
}

/**
 * With Ada and Ben stable, Cleo moving and Dan in neither set, a message gives "there", "there",
 * "either" and "gone". Cleo's is open because the message may leave before or after she joins or
 * goes.
 */
function presenceOf(person: Person, { stable, moving }: Attendance): Presence {
  if (moving.has(person)) return "either";
  return stable.has(person) ? "there" : "gone";
}

function attended(stage: Stage, author: Person, attendance: Attendance): Expected["on"] {
  const reached = stage.people.map((it) => [it.number, presenceOf(it, attendance)] as const);
  return { ...Object.fromEntries(reached), [author.number]: "there" };
}

/** Notes an amendment, of which only the group's present members learn. */
function amended(on: Expected["on"], stage: Stage, { stable }: Attendance): void {
  // Expectations are only loosened here: "there" turns to "stale", "either" to "unknown", and
  // other values stand. If Ben has m3 and is out when Ada edits it, he goes from "there" to
  // "stale".
  for (const person of stage.people) {
    if (stable.has(person)) continue;
    if (on[person.number] === "there") on[person.number] = "stale";
    if (on[person.number] === "either") on[person.number] = "unknown";
  }
}

/** Whoever is out of the group hears of an erasure when he comes back. */
function goneFor({ people }: Stage, on: Expected["on"], { stable, moving }: Attendance): void {
  // People in neither set keep their value, since the erasure hasn't reached them. It is come that
  // turns it to "gone" once they join again.
  for (const it of people) {
    if (stable.has(it)) on[it.number] = "gone";
    else if (moving.has(it)) on[it.number] = "unknown";
  }
}

/**
 * The order of the calls is the order in which deeds count, so an amendment is noted after the
 * writing that it changes.
 */
function note(stage: Stage, says: string, deed: Omit<Deed, "says">): void {
  stage.log(`  ${says}`);
  stage.deeds.push({ says, ...deed });
}

async function write(stage: Stage, author: Person, attendance: Attendance): Promise<void> {
  // Nothing is awaited between this count and the push below, so people who write at the same time
  // can't get the same label.
  const label = `m${stage.messages.length + 1}`;
  const { groupId } = stage;
  const message: Message = {
    label,
    author,
    created: "",
    isSettled: false,
    isErased: false,
    on: { [author.number]: "there" },
  };
  stage.messages.push(message);
  const { message: row, sent } = await author.phone.groupActions.write({ groupId, text: label });
  message.created = row.created;
  note(stage, `${author.name} writes ${label}${author.isAway ? " while away" : ""}`, {
    label,
    apply(expected) {
      expected.text = label;
      // This runs when the deeds are judged, so it sees the presence that is set after the note.
      // It must be a copy: later deeds change the expected presence, and judge goes through all
      // deeds again at each attempt.
      expected.on = { ...message.on };
    },
  });
  // Only the author is expected to have it so far. The message stays unsettled, and comeBack fills
  // in the others when it leaves.
  if (author.isAway) return;
  if (!(await sent)) await wasSent(stage, message);
  message.on = attended(stage, author, attendance);
}

/** Takes back all that he has written here. The others leave his messages alone meanwhile. */
async function eraseOwn(stage: Stage, person: Person, attendance: Attendance): Promise<void> {
  // Taken before the first await, so it includes what he wrote earlier in this round but not what
  // he writes after the erasure. The deed keeps these labels for the same reason.
  const own = stage.messages.filter(({ author }) => author === person);
  const labels = new Set(own.map(({ label }) => label));
  for (const message of own) message.isErased = true;
  await person.phone.groupActions.eraseOwnForEveryone(stage.groupId);
  note(stage, `${person.name} erases all that he has written`, {
    apply({ on }, label) {
      if (labels.has(label)) goneFor(stage, on, attendance);
    },
  });
}

/** To be called when all are back. Whoever is out of the group then keeps what he has for good. */
async function eraseAll(stage: Stage): Promise<void> {
  const { admin, people, groupId } = stage;
  const members = people.filter(({ isIn }) => isIn);
  // The members are fixed at the time of the erasure, as isIn may have changed when the deed is
  // judged. The messages don't get isErased, or come would expect them gone from somebody who was
  // out and keeps them.
  const leave = (on: Expected["on"]) => {
    for (const { number } of members) on[number] = "gone";
  };
  await admin.phone.groupActions.eraseAllForEveryone(groupId);
  // The messages are changed as well as the deed noted, because playRound picks what to amend by
  // their presence and must not pick these.
  for (const { on } of stage.messages) leave(on);
  note(stage, `${admin.name} erases everything`, { apply: ({ on }) => leave(on) });
}

async function wasSent({ groupId }: Stage, { author, created, label }: Message): Promise<void> {
  const key = { conversationId: groupId, created, user: author.number };
  await until(`${label} to be sent`, async () =>
    Boolean((await author.phone.dbService.getMessagebyCreated(key))?.isMsgSent),
  );
}

async function until(what: string, isSo: () => Promise<boolean> | boolean): Promise<void> {
  // The condition is tried at least once, and the deadline is looked at only after it has failed.
  // A failure ends the whole run, since callers go on as if the condition holds.
  const deadline = Date.now() + REST_MS;
  while (!(await isSo())) {
    if (Date.now() > deadline) throw new Error(`Waited in vain for ${what}`);
    await pause(50);
  }
}

async function rowOf({ groupId }: Stage, person: Person, { created, author }: Message) {
  const key = { conversationId: groupId, created, user: author.number };
  return person.phone.dbService.getMessagebyCreated(key);
}

/** Amendments wait in the socket's queue. What leaves later reaches whoever is in the group by then. */
function hasSaidAll({ name, number, phone: { dbService } }: Person): Promise<void> {
  return until(`all that ${name} has done to leave`, async () => {
    const [held, waiting] = await Promise.all([
      dbService.getChatsWithHeldEvents(number),
      dbService.getPendingSocketEvents(number),
    ]);
    return held.length + waiting.length === 0;
  });
}

async function amend(
  stage: Stage,
  person: Person,
  message: Message,
  attendance: Attendance,
): Promise<void> {
  const { random, groupId } = stage;
  const { label, author } = message;
  const row = await rowOf(stage, person, message);
  if (!row) throw new Error(`${person.name} has lost ${label}`);
  // Only the author may edit or erase; anybody else reacts. The caller has picked a message that
  // this person is expected to have, so a missing row is an error.
  const choice = author === person ? random.pick(["edit", "react", "erase"]) : "react";
  if (choice === "react") {
    const emoji = random.pick(EMOJIS);
    await person.phone.setOwnReaction(row, emoji);
    note(stage, `${person.name} reacts to ${label} with ${emoji}`, {
      label,
      apply(expected) {
        expected.reactions[person.number] = emoji;
        amended(expected.on, stage, attendance);
      },
    });
  } else if (choice === "edit") {
    // The count of deeds makes a second edit differ from the first. The label must stay in front,
    // because disorderOf reads the number from there: "m12 edited 40" still counts as 12.
    const text = `${label} edited ${stage.deeds.length}`;
    await person.phone.groupActions.edit(row, text);
    note(stage, `${person.name} edits ${label}`, {
      label,
      apply(expected) {
        expected.text = text;
        expected.isEdited = true;
        amended(expected.on, stage, attendance);
      },
    });
  } else {
    // Set before the erasure is sent, so that anybody who starts to join from now on is expected
    // to lose the message.
    message.isErased = true;
    await person.phone.groupActions.eraseForEveryone(groupId, [row]);
    note(stage, `${person.name} erases ${label}`, {
      label,
      apply: ({ on }) => goneFor(stage, on, attendance),
    });
  }
}

/** Tries again, as a person does who sees that there was no line. */
async function persistently<Result>(attempt: () => Promise<Result>): Promise<Result> {
  // Only expected errors lead to another attempt; others are thrown at once. The attempt may run
  // several times, so it should look up a phone that can be replaced each time, as strike does.
  const deadline = Date.now() + REST_MS;
  for (;;) {
    try {
      return await attempt();
    } catch (error) {
      if (!isExpected(error) || Date.now() > deadline) throw error;
      await pause(300);
    }
  }
}

/** Without a line the phone goes ahead, and the server hears of it later. */
function isAgreed(stage: Stage, { name, number, isIn }: Person): Promise<void> {
  // isIn is read once, at the call, so come and go must set it first. The server's list is read
  // anew at each try.
  return until(`the server to know of ${name}`, () => listsOf(stage).includes(number) === isIn);
}

async function come(stage: Stage, person: Person): Promise<void> {
  const { admin, groupId } = stage;
  // Taken as the round begins, along with the note below. What is erased later in the same round
  // is noted after it, and goneFor then makes it "unknown" for him.
  const erased = new Set(stage.messages.filter((it) => it.isErased).map(({ label }) => label));
  note(stage, `${person.name} is invited and joins`, {
    // Whoever comes back hears what was erased while he was out.
    apply({ on }, label) {
      if (erased.has(label)) on[person.number] = "gone";
    },
  });
  await persistently(() => admin.phone.groupActions.invite(groupId, [person.number]));
  await until(`${person.name}'s invitation`, async () => {
    const group = await person.phone.dbService.getConversationsbyId(groupId);
    // Somebody who was in the group before may still have its row, with himself among those who
    // left. The row alone therefore doesn't prove a new invitation.
    return group !== null && !group.leftUsers.includes(person.number);
  });
  await persistently(() => person.phone.groupActions.accept(groupId));
  person.isIn = true;
  await isAgreed(stage, person);
}

async function go(stage: Stage, person: Person): Promise<void> {
  const { admin, groupId } = stage;
  // Without a line he can't leave by himself, so the admin removes him. Otherwise either may
  // happen.
  const isRemoved = person.isAway || stage.random.below(2) === 0;
  stage.log(`  ${person.name} ${isRemoved ? "is removed" : "leaves"}`);
  if (isRemoved) await admin.phone.groupActions.removeMember(groupId, person.number);
  else await person.phone.groupActions.leave(groupId);
  person.isIn = false;
  await isAgreed(stage, person);
}

async function strike(stage: Stage, person: Person): Promise<void> {
  const { phone, name } = person;
  const kind = stage.random.pick(["away", "kill", "kill", "key", "keys"]);
  stage.log(`  ${name}: ${kind}`);
  if (kind === "away") {
    await phone.goOffline();
    person.isAway = true;
  } else if (kind === "kill") {
    // The phone's line is cut first, since the server may be down at the moment when the phone starts again.
    await phone.goOffline();
    // A restart gives a new phone object. The next line goes through person.phone, since the old
    // one in phone is no longer his.
    person.phone = await phone.restart();
    await persistently(() => person.phone.goOnline());
  } else {
    await persistently(() => phone.messageGroupSrv.initKeyChangeProcessV2());
    if (kind === "key") return;
    await persistently(() => phone.messageGroupSrv.initKeyChangeProcessV2());
  }
}

/** Messages that he wrote while he was away leave now, and reach whoever is there now. */
async function comeBack(stage: Stage, person: Person, attendance: Attendance): Promise<void> {
  stage.log(`  ${person.name} comes back`);
  await persistently(() => person.phone.goOnline());
  person.isAway = false;
  for (const message of stage.messages) {
    if (message.author !== person || message.isSettled) continue;
    if (attendance.moving.has(person) || !person.isIn) {
      const unsure = stage.people.map(({ number }) => [number, "unknown"] as const);
      // He wrote it as a member but is out as it leaves, so nothing definite is expected of the
      // others, and its sending isn't waited for.
      message.on = { ...Object.fromEntries(unsure), [person.number]: "stale" };
    } else {
      await wasSent(stage, message);
      // Presence counts from now, not from the writing. If Dan joined after m7 was written but
      // before its author came back, Dan should have it.
      message.on = attended(stage, person, attendance);
    }
  }
}

async function playRound(stage: Stage, attendance: Attendance): Promise<void> {
  const { random, people, admin } = stage;
  const { stable, moving } = attendance;
  // The admin is stable in each round, so there is somebody to pick. An eraser who is away or
  // struck erases nothing, though his messages are still left alone.
  const eraser = random.below(6) === 0 ? random.pick([...stable]) : undefined;
  // What an admin has erased may still be there for somebody who was out of the group.
  const settled = stage.messages.filter(
    ({ isSettled, isErased, author, on }) =>
      isSettled && !isErased && author !== eraser && on[admin.number] === "there",
  );
  const tasks: Promise<void>[] = [...moving].map((person) =>
    person.isIn ? go(stage, person) : come(stage, person),
  );
  for (const person of people) {
    if (moving.has(person) || person.isWithoutPhone) continue;
    const isStruck = random.below(4) === 0 && person !== admin;
    if (person.isAway) {
      if (random.below(2) === 0) tasks.push(comeBack(stage, person, attendance));
      else if (person.isIn) tasks.push(write(stage, person, attendance));
      continue;
    }
    if (isStruck) {
      tasks.push(strike(stage, person));
      continue;
    }
    if (!stable.has(person)) continue;
    const known = settled.filter(({ on }) => on[person.number] === "there");
    const target = known.length > 0 && random.below(3) === 0 ? random.pick(known) : undefined;
    // A message is taken out once picked, so at most one person amends it in a round and the order
    // of its amendments is certain.
    if (target) settled.splice(settled.indexOf(target), 1);
    tasks.push(
      (async () => {
        await write(stage, person, attendance);
        if (person === eraser) {
          await eraseOwn(stage, person, attendance);
          await hasSaidAll(person);
        }
        if (target) {
          await amend(stage, person, target, attendance);
          await hasSaidAll(person);
        }
        if (random.below(2) === 0) await write(stage, person, attendance);
      })(),
    );
  }
  if (random.below(4) === 0) {
    stage.log("  the server is killed");
    tasks.push(pause(random.below(300)).then(() => stage.server.restart()));
  }
  await Promise.all(tasks);
  for (const message of stage.messages) {
    if (!message.author.isAway && message.created) message.isSettled = true;
  }
}

function choose(stage: Stage): Attendance {
  const { random, people, admin } = stage;
  const moving = new Set<Person>();
  for (const person of people) {
    // Somebody away can be removed without his phone, but needs it to join.
    const mayMove = person !== admin && !person.isWithoutPhone && (person.isIn || !person.isAway);
    if (mayMove && random.below(5) === 0 && moving.size < 2) moving.add(person);
  }
  // Members who are away count as stable: what is written meanwhile must reach them when they come
  // back.
  const stable = new Set(people.filter((person) => person.isIn && !moving.has(person)));
  return { stable, moving };
}

function listsOf(stage: Stage): string[] {
  const { server, groupId } = stage;
  return server.store.groups
    .membersOf(groupId)
    .filter(({ standing }) => standing === "joined")
    .map(({ account }) => account)
    .sort();
}

/** Labels count up, so each author's messages must do so too. */
function disorderOf(histories: Histories) {
  return ({ name, number }: Person): string[] => {
    const { messages = [] } = histories[number] ?? {};
    return [...new Set(messages.map(({ author }) => author))].flatMap((author) => {
      const places = messages
        .filter((it) => it.author === author)
        .map(({ text }) => Number.parseInt(text.slice(1), 10));
      // Gaps are fine, repeats aren't: 3, 5, 9 passes, while 3, 9, 5 and 3, 3 fail. An unreadable
      // text gives NaN, which fails as soon as the author has a second message.
      const isInOrder = places.every((place, at) => at === 0 || place > (places[at - 1] ?? 0));
      return isInOrder ? [] : [`${name} has ${author}'s messages as ${places.join(", ")}`];
    });
  };
}

const deviceOf = ({ number, phone }: Person) => ({
  account: number,
  udid: phone.device.info.uniqueId,
});

async function judge(stage: Stage): Promise<string[]> {
  const { people, groupId, deeds, server } = stage;
  const histories: Histories = {};
  for (const person of people) histories[person.number] = await historyOf(person, groupId);
  const members = listsOf(stage);
  const faults = [...differences(deeds, histories), ...people.flatMap(disorderOf(histories))];
  for (const person of people) {
    if (person.isIn !== members.includes(person.number)) {
      faults.push(`The server is wrong about ${person.name}`);
    }
    const { groupPosts } = server.store;
    const device = deviceOf(person);
    const places = groupPosts.placesOf(device, 0, groupPosts.lastId());
    const waiting = groupPosts.waitingAmong(
      device,
      places.map(({ position }) => position),
    );
    if (waiting.length > 0) {
      const types = waiting.map(({ type, sender, created }) => `${type} ${created} of ${sender}`);
      faults.push(`For ${person.name} still waits ${types.join(", ")}`);
    }
    if (!person.isIn) continue;
    const group = await person.phone.dbService.getConversationsbyId(groupId);
    const listed = group?.chatContainIDs.toSorted();
    // Both lists are sorted, so only membership counts. A member whose phone has no such group
    // gives undefined, which differs too.
    if (JSON.stringify(listed) !== JSON.stringify(members)) {
      faults.push(`${person.name} lists ${listed}, and the server ${members}`);
    }
  }
  return faults;
}

/** Everybody comes back, and in the end all must agree. */
async function rest(stage: Stage): Promise<string[]> {
  const { people } = stage;
  const attendance = {
    stable: new Set(people.filter(({ isIn }) => isIn)),
    moving: new Set<Person>(),
  };
  stage.log("All come back.");
  const away = people.filter(({ isAway }) => isAway);
  const found = away.filter(({ isWithoutPhone }) => !isWithoutPhone);
  await Promise.all(found.map((person) => comeBack(stage, person, attendance)));
  for (const person of away) if (person.isWithoutPhone) await getNewPhone(stage, person);
  for (const message of stage.messages) message.isSettled = true;
  const deadline = Date.now() + REST_MS;
  for (;;) {
    const faults = await judge(stage);
    // The faults of the last attempt are returned, so a delay that passes within the limit isn't
    // held against anybody.
    if (faults.length === 0 || Date.now() > deadline) return faults;
    await pause(200);
  }
}

/** To be called when nothing waits for him, so that the next phone has what is written from now on. */
async function losePhone(stage: Stage, person: Person): Promise<void> {
  note(stage, `${person.name} loses his phone`, {
    apply({ on }) {
      on[person.number] = "gone";
    },
  });
  // He stays a member, so messages from now on are expected on the next phone; only the earlier
  // ones are given up.
  for (const message of stage.messages) message.on[person.number] = "gone";
  await person.phone.goOffline();
  Object.assign(person, { isAway: true, isWithoutPhone: true });
}

async function getNewPhone(stage: Stage, person: Person): Promise<void> {
  stage.log(`  ${person.name} signs in on a new phone`);
  await changePhone(stage.server, person);
  Object.assign(person, { isAway: false, isWithoutPhone: false });
}

/** Resolves with what is wrong. */
export async function runGroup({ seed, people: count, rounds, log }: GroupRun): Promise<string[]> {
  const server = await startTestServer();
  const random = createRandom(seed);
  const people: Person[] = [];
  for (const name of NAMES.slice(0, count)) people.push(await enter(server, name));
  const [admin, ...others] = people;
  if (!admin) throw new Error("Nobody came");
  for (const other of others) await befriend(admin.phone, other.phone);

  const { groupId } = await admin.phone.groupActions.create({ name: "Soak", members: [] });
  admin.isIn = true;
  const stage = { server, random, people, admin, groupId, messages: [], deeds: [], log };
  // Half of the others, rounded up, start as members: 2 of 4 when five people play, 4 of 7 when
  // eight do.
  for (const person of others.slice(0, Math.ceil(others.length / 2))) await come(stage, person);

  for (let round = 1; round <= rounds; round++) {
    log(`Round ${round}`);
    await playRound(stage, choose(stage));
    if (round % ROUNDS_BETWEEN_RESTS !== 0 && round !== rounds) continue;
    const faults = await rest(stage);
    if (faults.length > 0) return faults;
    const unlucky = random.pick(others);
    // Not after the last round, because the new phone is only got in a later rest.
    if (round < rounds && random.below(2) === 0) await losePhone(stage, unlucky);
    if (random.below(3) === 0) await eraseAll(stage);
  }
  await server.stop();
  return [];
}
