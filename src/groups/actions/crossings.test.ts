/**
 * Two people, or two devices of one, change the same group at the same moment. Afterwards every phone has to
 * hold what the server holds. `CROSSINGS="dan leave"` tries all that fits the pattern, and
 * `CROSSINGS=.` all that can meet, in two hours.
 */
import { setTimeout as delay } from "node:timers/promises";
import { isDeepStrictEqual } from "node:util";
import type { TestServer } from "@testing/network/server";
import { allTold, eventually } from "@testing/phones/chatting";
import {
  groupOn,
  historyOn,
  type Member,
  openMember,
  sayIn,
  wordsOn,
} from "@testing/phones/grouping";
import { befriend, openServer } from "@testing/phones/messenger";
import { expect, test } from "vitest";
import { EGroupTypes, EMsgTypes, WHOCANPOSTINGROUP } from "@/wire/enums";
import { isExpected } from "@/wire/expected";
import { usersOf } from "@/wire/records/conversation";
import { groupStanding } from "../standing";

/** Ada has founded the group. Dan has a tablet too. */
type Actor = "ada" | "dan" | "tablet" | "eve";
type Cast = Record<Actor, Member>;
/**
 * Before a crossing, `bring` leads Dan and Eve to one of these. An "offered" person is still a
 * member, but stands among the group's `invitedAdmins` and hasn't answered yet.
 */
type Standing = "visitor" | "asking" | "invited" | "member" | "offered" | "admin";
/**
 * `about` is the user number of the person concerned. What somebody does for himself ignores it,
 * yet has the same type, so that `bothWays` can pair deeds from different tables.
 */
type Deed = (phone: Member, groupId: string, about: string) => Promise<unknown>;

/**
 * Each deed waits for the one before. If one throws, the rest are skipped, and the error reaches
 * `act` in `cross`, which decides whether it counts.
 */
const inTurn =
  (...deeds: Deed[]): Deed =>
  async (phone, groupId, about) => {
    for (const deed of deeds) await deed(phone, groupId, about);
  };

/**
 * Goes by user number, which Dan's phone and tablet share, so texts written on one count as own on
 * the other.
 */
async function ownWords(phone: Member, groupId: string) {
  const rows = await historyOn(phone, groupId);
  return rows.filter(({ user, type }) => user === phone.userNumber && type === EMsgTypes.text);
}

const leave: Deed = ({ groupActions }, groupId) => groupActions.leave(groupId);
const accept: Deed = ({ groupActions }, groupId) => groupActions.accept(groupId);
const deleteForMe: Deed = ({ groupActions }, groupId) => groupActions.deleteForMe(groupId);
/**
 * An async function waits for a promise that it returns, so where `sent` is one, the deed lasts
 * until it settles.
 */
const write: Deed = async ({ groupActions }, groupId) =>
  (await groupActions.write({ groupId, text: "now" })).sent;
const changeKeys: Deed = ({ messageGroupSrv }) => messageGroupSrv.initKeyChangeProcessV2();

/** What somebody does, by what he is to the group. */
const OWN: Record<Standing, Record<string, Deed>> = {
  visitor: { deleteForMe, ask: ({ groupActions }, groupId) => groupActions.askToJoin(groupId) },
  asking: {
    deleteForMe,
    withdraw: ({ groupActions }, groupId) => groupActions.withdrawRequest(groupId),
  },
  invited: {
    accept,
    deleteForMe,
    decline: ({ groupActions }, groupId) => groupActions.decline(groupId),
    acceptAndLeave: inTurn(accept, leave),
  },
  member: {
    leave,
    deleteForMe,
    write,
    // Takes the first row of the history, whatever it is. With an empty history the deed does
    // nothing.
    async react(phone, groupId) {
      const [row] = await historyOn(phone, groupId);
      if (row) await phone.setOwnReaction(row, "heart");
    },
    erase: async (phone, groupId) =>
      phone.groupActions.eraseForEveryone(groupId, await ownWords(phone, groupId)),
    eraseOwn: ({ groupActions }, groupId) => groupActions.eraseOwnForEveryone(groupId),
    async sendFile({ sendMedia }, chatId) {
      const paths = [new Blob(["a hill"])];
      return (await sendMedia({ chatId, type: EMsgTypes.image, paths })).sent;
    },
  },
  offered: {
    leave,
    take: ({ groupActions }, groupId) => groupActions.answerAdminInvitation(groupId, true),
    refuse: ({ groupActions }, groupId) => groupActions.answerAdminInvitation(groupId, false),
  },
  admin: {
    leave,
    // The same call as `demote`, with one's own number in place of another's.
    resign: ({ groupActions, userNumber }, groupId) =>
      groupActions.removeAdmin(groupId, userNumber),
  },
};

const invite: Deed = ({ groupActions }, groupId, about) => groupActions.invite(groupId, [about]);
const remove: Deed = ({ groupActions }, groupId, about) =>
  groupActions.removeMember(groupId, about);
const removeAndInvite = inTurn(remove, invite);
const offer: Deed = ({ groupActions }, groupId, about) => groupActions.inviteAdmin(groupId, about);
const demote: Deed = ({ groupActions }, groupId, about) => groupActions.removeAdmin(groupId, about);
const cancel: Deed = ({ groupActions }, groupId, about) =>
  groupActions.cancelInvitation(groupId, about);
const refuse: Deed = ({ groupActions }, groupId, about) => groupActions.refuse(groupId, [about]);
const grant: Deed = ({ groupActions }, groupId, about) => groupActions.grant(groupId, [about]);

/** What an admin does about somebody. */
const ABOUT: Record<Standing, Record<string, Deed>> = {
  visitor: { invite },
  asking: { invite, grant, refuse, grantAndRemove: inTurn(grant, remove) },
  invited: { invite, cancel, cancelAndInvite: inTurn(cancel, invite) },
  member: { remove, removeAndInvite, offer },
  offered: { remove, removeAndInvite, offer },
  admin: { remove, removeAndInvite, demote },
};

const SETTINGS: Record<string, Deed> = {
  // The name depends on who renames, so two renames that cross leave different names, and
  // `sightOf` shows which of them a phone has kept.
  rename: ({ groupActions, userName }, groupId) =>
    groupActions.setProfile(groupId, { name: `${userName}'s` }),
  async picture({ groupActions, device }, groupId) {
    // `setPicture` is given a path, so the file has to be in this phone's folder first.
    const path = `${device.files.folders.documents}/hill.png`;
    await device.files.write(
      path,
      Uint8Array.of(0x89, 0x50, 0x4e, 0x47, 13, 10, 26, 10, 0, 0, 0, 0),
    );
    await groupActions.setPicture(groupId, { path, mime: "image/png" });
  },
  limitWriting: ({ groupActions }, groupId) =>
    groupActions.setWhoCanPost(groupId, WHOCANPOSTINGROUP.ADMIN_ONLY),
  newLink: ({ groupActions }, groupId) => groupActions.resetLink(groupId),
  end: ({ groupActions }, groupId) => groupActions.deleteForEveryone(groupId),
  eraseAll: ({ groupActions }, groupId) => groupActions.eraseAllForEveryone(groupId),
};

const HOLDS = [
  /** Both at once. */
  "meets",
  /** The first deed reaches the server after the second, of which its phone hears meanwhile. */
  "comes after",
  /** The same, and the phone hears nothing until then. */
  "comes blindly after",
  /** The server has the first deed before the second, but its answer is lost with the line. */
  "isn't answered before",
] as const;

interface Crossing {
  /** What Dan and Eve are to the group before. */
  dan: Standing;
  eve: Standing;
  /** Whom an admin's deed is about. */
  about: "dan" | "eve";
  /**
   * Unless the hold is "meets", it is this actor's line that is held. So `first` says whose deed
   * is started first and hindered, not whose reaches the server first.
   */
  first: [Actor, name: string, Deed];
  second: [Actor, name: string, Deed];
  hold: (typeof HOLDS)[number];
}

const STANDINGS = Object.keys(OWN) as Standing[];
/**
 * In these standings Dan can write, so the test has him say "before", which gives `react`, `erase`
 * and `eraseOwn` something to work on.
 */
const JOINED: readonly Standing[] = ["member", "offered", "admin"];

/**
 * Yields each pair of deeds in both orders, and the test then tries each under all four holds. For
 * "asking", Dan has 2 deeds of his own against Ada's 6 settings and 4 deeds about him, which gives
 * 2 × 2 × 10 = 40. Dan against his tablet adds 2 × 2 × 2 = 8, and Dan against Ada about Eve 2 × 4
 * × 4 = 32. That makes 80 meetings, or 320 crossings.
 */
function* meetings(): Generator<Omit<Crossing, "hold">> {
  function* bothWays(
    who: Pick<Crossing, "dan" | "eve" | "about">,
    actors: readonly [Actor, Actor],
    deeds: readonly [Record<string, Deed>, Record<string, Deed>],
  ): Generator<Omit<Crossing, "hold">> {
    for (const [one, does] of Object.entries(deeds[0])) {
      for (const [other, doesToo] of Object.entries(deeds[1])) {
        yield { ...who, first: [actors[0], one, does], second: [actors[1], other, doesToo] };
        // The holds treat the two sides differently, so the reverse order is a crossing of its
        // own.
        yield { ...who, first: [actors[1], other, doesToo], second: [actors[0], one, does] };
      }
    }
  }
  for (const standing of STANDINGS) {
    const own = OWN[standing];
    const about = ABOUT[standing];
    // Here Dan's standing varies, and Eve is a plain member who looks on.
    const dans = { dan: standing, eve: "member", about: "dan" } as const;
    yield* bothWays(dans, ["dan", "ada"], [own, { ...SETTINGS, ...about }]);
    yield* bothWays(dans, ["dan", "tablet"], [own, own]);
    // Here Eve's standing varies. Dan has to be an admin, since both he and Ada do something about
    // her.
    const eves = { dan: "admin", eve: standing, about: "eve" } as const;
    yield* bothWays(eves, ["dan", "ada"], [about, about]);
  }
  const eves = { dan: "admin", eve: "member", about: "eve" } as const;
  yield* bothWays(eves, ["dan", "ada"], [SETTINGS, SETTINGS]);
  // Eve changes her keys while Ada alters the group or puts her out and in again.
  yield* bothWays(eves, ["eve", "ada"], [{ changeKeys }, { ...SETTINGS, removeAndInvite }]);
  // Dan acts as an admin, with settings or about Eve, while Ada takes that right or his place from
  // him. `about` is "dan" for Ada's sake; `cross` points Dan's own deeds at Eve regardless.
  const deeds = { ...SETTINGS, ...ABOUT.member };
  yield* bothWays({ ...eves, about: "dan" }, ["dan", "ada"], [deeds, { demote, remove }]);
}

/**
 * Starts with the standing of the person concerned, as in "member: dan write comes after ada
 * remove". `CHOSEN` is compared with the whole title, so whoever renames a deed or a hold has to
 * change the entries there too.
 */
const titleOf = ({ first, second, hold, ...who }: Crossing) =>
  `${who[who.about]}: ${first[0]} ${first[1]} ${hold} ${second[0]} ${second[1]}`;

/**
 * Climbs from step to step and returns at the one asked for; an admin has passed through
 * "invited", "member" and "offered". `phones` are the devices of one person: the first acts, and
 * the others are waited for.
 */
async function bring({ ada }: Cast, phones: readonly Member[], groupId: string, to: Standing) {
  const [phone = ada] = phones;
  const { userNumber, groupActions } = phone;
  // Waits until Ada and all the person's devices agree, so that the next step doesn't start from
  // an older state on one of them.
  const isNow = async (standing: string) => {
    const seen = () =>
      Promise.all([ada, ...phones].map((one) => standingOn(one, groupId, userNumber)));
    await eventually(seen).toEqual([ada, ...phones].map(() => standing));
  };
  if (to === "visitor" || to === "asking") {
    const link = await ada.groupActions.getLink(groupId);
    for (const one of phones) await one.checkGroupLinkValidOrNot(link);
    if (to === "visitor") return;
    await groupActions.askToJoin(groupId);
    return isNow("asking");
  }
  await ada.groupActions.invite(groupId, [userNumber]);
  for (const one of phones) {
    // Each device needs the invitation, since the tablet may be the one to accept or decline it in
    // the crossing.
    await eventually(() => one.dbService.getGroupInviteMessage(groupId)).toBeTruthy();
  }
  if (to === "invited") return;
  await groupActions.accept(groupId);
  await isNow("member");
  if (to === "member") return;
  await ada.groupActions.inviteAdmin(groupId, userNumber);
  for (const one of phones) {
    // The standing isn't waited for here, since an offer shows in `invitedAdmins`. Others may be
    // in that list as well.
    const group = { invitedAdmins: expect.arrayContaining([userNumber]) };
    await eventually(() => groupOn(one, groupId)).toMatchObject(group);
  }
  if (to === "offered") return;
  await groupActions.answerAdminInvitation(groupId, true);
  await isNow("admin");
}

/**
 * Gives back the missing group itself, and no standing, where the phone doesn't have the group.
 */
async function standingOn(phone: Member, groupId: string, userNumber = phone.userNumber) {
  const group = await groupOn(phone, groupId);
  return group && groupStanding(group, userNumber);
}

/** Once nobody has anything left to say or to hear. */
async function calm(server: TestServer, cast: Cast): Promise<void> {
  const phones = Object.values(cast);
  for (const phone of phones) await allTold(phone);
  for (const { userNumber: account, device } of phones) {
    // Asked for each device, because Dan's phone and tablet have the same account and differ in
    // their `udid`.
    const waiting = () =>
      server.store.groupPosts.placesOf({ account, udid: device.info.uniqueId }, 0, 1e12);
    await eventually(waiting).toEqual([]);
  }
  // What a phone then reads again in the background leaves no other trace while it is under way.
  let heard = 0;
  // Any traffic sets the count back to 0, and the loop then makes it 1, so 11 further quiet turns
  // of at least 10 ms have to follow in a row. A short pause between two messages therefore
  // doesn't pass for calm.
  for (let quietTurns = 0; quietTurns < 12; quietTurns++) {
    await delay(10);
    const now = phones.reduce((sum, { line }) => sum + line.bytesReceived(), 0);
    if (now !== heard || phones.some(({ line }) => line.isCarrying())) quietTurns = 0;
    heard = now;
  }
}

/**
 * Plays the two deeds in the order that `hold` asks for, and returns when both have ended.
 * Refusals are swallowed, since what matters is the state afterwards, which `judge` looks at.
 */
async function cross(cast: Cast, groupId: string, { first, second, about, hold }: Crossing) {
  const act = async ([actor, , deed]: Crossing["first"]) => {
    try {
      // Dan's deeds are about Eve even where `about` is "dan", so that he never removes or invites
      // himself in the last group of `meetings`.
      const whom = actor === "dan" ? cast.eve : cast[about];
      await deed(cast[actor], groupId, whom.userNumber);
    } catch (error) {
      // The server may refuse what has become impossible.
      if (!isExpected(error) && !(error instanceof Error && error.name === "RefusalError"))
        throw error;
    }
  };
  if (hold === "meets") return void (await Promise.all([act(first), act(second)]));
  const { line, goOffline, goOnline } = cast[first[0]];
  // What is held on the first actor's line: "comes after" holds up, "comes blindly after" holds up
  // and down, and "isn't answered before" holds down, so that the request gets out but its answer
  // doesn't get in.
  const isLost = hold === "isn't answered before";
  const letOut = isLost ? undefined : line.hold("up");
  const letIn = hold === "comes after" ? undefined : line.hold("down");
  const reachesServer = () => eventually(() => line.isCarrying("up")).toBe(false);
  // Not awaited yet: with its line held, the deed may be unable to end before the lines below let
  // it go.
  const done = act(first);
  await delay(60);
  // Without a hold on the way up, the request has to be out before the second deed begins, or the
  // order would be left to chance.
  if (isLost) await reachesServer();
  await act(second);
  await delay(30);
  letOut?.();
  await reachesServer();
  await delay(60);
  // The line has to go down before the hold is lifted. The other way round, the answer would still
  // arrive and nothing would be lost.
  if (isLost) await goOffline();
  letIn?.();
  if (isLost) await goOnline();
  await done;
}

/** The group as a phone shows it. Whoever isn't in it sees no more than his own place. */
async function sightOf(phone: Member, groupId: string) {
  const group = await groupOn(phone, groupId);
  if (!group) return null;
  const { userNumber, dbService } = phone;
  const standing = groupStanding(group, userNumber);
  // An invited person should also have the invitation to answer, so the standing alone isn't
  // enough.
  const isAsked =
    standing === "invited" && (await dbService.getGroupInviteMessage(groupId)) !== null;
  if (standing !== "member" && standing !== "admin") {
    return { standing, isAsked, keepsKey: standing === "left" && group.sharedKey !== "" };
  }
  const { groupName, imageUrl, whoCanPost, inviteLink, sharedKey } = group;
  const known = [
    usersOf(group),
    group.chatContainIDs,
    group.pendingRequests,
    group.rejectedRequests,
  ];
  // Sorted and without duplicates, so that two sights don't differ merely because a phone has
  // learned of people in another order.
  const people = [...new Set(known.flat())]
    .sort()
    .map((number) => [number, groupStanding(group, number)]);
  const offers = (await historyOn(phone, groupId)).filter(
    ({ type }) => type === EGroupTypes.INVITE_USER_AS_ADMIN,
  );
  // Those who have left or merely visited are dropped, so a trace of them makes no difference. Of
  // the key it tells whether there is one, not which; the texts in `judge` show whether it fits.
  return {
    people: people.filter(([, is]) => is !== "left" && is !== "visitor"),
    invitedAdmins: group.invitedAdmins.toSorted(),
    isOffered: offers.length > 0,
    hasKey: sharedKey !== "",
    ...{ groupName, imageUrl, whoCanPost, inviteLink },
  };
}

/** What isn't as it should be, once all is calm. */
async function judge(server: TestServer, cast: Cast, groupId: string): Promise<unknown[]> {
  // Judges in two ways: a phone's sight mustn't change through a new connection, and texts sent
  // afterwards must reach exactly those who are inside. Both return as faults, and an empty list
  // means that all is well.
  const phones = Object.entries(cast);
  const sights = () => Promise.all(phones.map(([, phone]) => sightOf(phone, groupId)));
  // Has to be taken before the reconnecting, which would mend what a phone had missed and so hide
  // it.
  const before = await sights();
  // Each connection brings the truth, which should be no news.
  for (const [, phone] of phones) {
    await phone.goOffline();
    await phone.goOnline();
    await phone.transport.conversationsMerged();
  }
  await calm(server, cast);
  const after = await sights();
  const faults: unknown[] = [];
  // `sights` keeps the order of `phones`, so the same index means the same phone in both lists.
  for (const [at, [name]] of phones.entries()) {
    if (!isDeepStrictEqual(before[at], after[at]))
      faults.push({ name, has: before[at], shouldHave: after[at] });
  }

  // All who are in it read one another, and nobody else does.
  const { groups } = server.store;
  const { isDeleted, details } = groups.find(groupId) ?? {};
  const placeOf = ({ userNumber }: Member) => groups.member(groupId, userNumber);
  // Who is inside is read from the server's store and not from the phones, whose view is what is
  // being tested.
  const inside = phones.filter(([, phone]) => !isDeleted && placeOf(phone)?.standing === "joined");
  const isOpen = details?.whoCanPost === WHOCANPOSTINGROUP.EVERYONE;
  const writers = inside.filter(([, phone]) => isOpen || placeOf(phone)?.isAdmin);
  // One after another, since the texts are compared in this order too. If Ada is the only admin
  // and writing is limited, all inside should read just "later, by ada", and whoever is outside
  // nothing.
  for (const [name, phone] of writers) await sayIn(groupId, phone, `later, by ${name}`);
  await calm(server, cast);
  for (const [name, phone] of phones) {
    const read = (await wordsOn(phone, groupId)).filter((text) => text.startsWith("later"));
    const isInside = inside.some(([member]) => member === name);
    const wanted = isInside ? writers.map(([writer]) => `later, by ${writer}`) : [];
    if (!isDeepStrictEqual(read, wanted)) faults.push({ name, read, wanted });
  }
  return faults;
}

/** Each has shown a fault, or stands for its kind. */
const CHOSEN = [
  "asking: dan deleteForMe isn't answered before ada rename",
  "asking: dan withdraw isn't answered before ada rename",
  "asking: dan grant meets ada grant",
  "asking: dan refuse comes after ada refuse",
  "invited: dan decline comes blindly after ada limitWriting",
  "invited: dan decline meets tablet acceptAndLeave",
  "invited: dan deleteForMe comes after tablet accept",
  "member: dan eraseOwn isn't answered before tablet erase",
  "member: dan remove comes blindly after ada removeAndInvite",
  "member: dan write comes after ada remove",
  "member: dan rename comes blindly after ada rename",
  "member: eve changeKeys comes blindly after ada removeAndInvite",
  "offered: ada offer comes after dan take",
  "offered: dan refuse meets tablet leave",
  "admin: ada demote comes blindly after dan newLink",
  "admin: dan resign comes blindly after ada newLink",
];

const { CROSSINGS } = process.env;
/**
 * The pattern may match anywhere in the title, whereas without `CROSSINGS` a title has to be in
 * the list word for word.
 */
const isChosen = (title: string) =>
  CROSSINGS ? new RegExp(CROSSINGS).test(title) : CHOSEN.includes(title);

test("whatever two do in a group at the same moment, every phone has it as the server does", {
  timeout: 7_200_000,
}, async () => {
  const server = await openServer({ limitsOff: "all" });
  const [ada, dan, eve] = [
    await openMember(server, "Ada"),
    await openMember(server, "Dan"),
    await openMember(server, "Eve"),
  ];
  await befriend(ada, dan);
  await befriend(ada, eve);
  await befriend(dan, eve);
  const cast = { ada, dan, tablet: await dan.openSecondDevice(), eve };

  // Gathered by title and compared at the end, so that one run names all crossings that went wrong
  // instead of stopping at the first.
  const faults: Record<string, unknown[]> = {};
  for (const meeting of meetings()) {
    for (const hold of HOLDS) {
      const crossing = { ...meeting, hold };
      const title = titleOf(crossing);
      if (!isChosen(title)) continue;
      // The phones are used again, but each crossing gets a group of its own, so nothing done to
      // an earlier group changes the standings here.
      const { groupId } = await ada.groupActions.create({ name: "Walkers", members: [] });
      await bring(cast, [eve], groupId, crossing.eve);
      await bring(cast, [dan, cast.tablet], groupId, crossing.dan);
      if (JOINED.includes(crossing.dan)) await sayIn(groupId, dan, "before");
      // What is still under way from the preparations would otherwise be caught by the holds in
      // `cross` and blur the order of the two deeds.
      await calm(server, cast);
      await cross(cast, groupId, crossing);
      await calm(server, cast);
      const found = await judge(server, cast, groupId);
      if (found.length > 0) faults[title] = found;
    }
  }
  expect(faults).toEqual({});
});
