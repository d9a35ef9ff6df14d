/**
 * Who may do what in a group, and how much the others are sent for it: everybody tries everything, in a group that has
 * as many people as it may, and had more.
 */

import { LIMITS } from "@server/limits";
import { startTestServer } from "@testing/network/server";
import { type RawPerson, signUpRaw } from "@testing/raw/rawApi";
import { groupMessage, nextTime } from "@testing/raw/rawGroups";
import { openRawSocket, type RawSocket } from "@testing/raw/rawSocket";
import { afterAll, expect, test } from "vitest";
import { z } from "zod";
import type { EGroupEvents } from "@/wire/enums";
import { isRecord, recordFrom } from "@/wire/json";
import type { GroupConfigRequest } from "@/wire/socket/groups";
import { DAY } from "../../time";

/**
 * The limits on how often one may ask are off, because the same few people repeat hundreds of
 * attempts on this one server, and a refusal has to come from a missing right alone.
 */
const server = await startTestServer({ limitsOff: "all" });
const { accounts, groups, contacts, db } = server.store;

/** In bytes, for one member and one event. Two lists of people fit, and all that there are don't. */
const MOST_TOLD = 8000;

/** Whose attempts are judged. */
const ROLES = [
  "stranger",
  "visitor",
  "invited",
  "removed",
  "member",
  "invitedAdmin",
  "admin",
] as const;
type Role = (typeof ROLES)[number];

/**
 * Taken from the store's own method, so the tables below stop compiling when the fields that
 * setMember accepts change.
 */
type Place = Parameters<typeof groups.setMember>[2];

/** A visitor has only opened the group's link. */
const PLACES: Record<Exclude<Role, "stranger" | "visitor">, Place> = {
  invited: { standing: "invited" },
  removed: { standing: "left", lastView: {} },
  member: { standing: "joined" },
  invitedAdmin: { standing: "joined", isInvitedAdmin: true },
  admin: { standing: "joined", isAdmin: true },
};

/** Whom the attempts are about. */
const OTHERS = {
  founder: null,
  friend: null,
  plain: { standing: "joined" },
  otherAdmin: { standing: "joined", isAdmin: true },
  invitee: { standing: "invited" },
  asking: { request: "pending" },
  refused: { request: "refused" },
} as const satisfies Record<string, Parameters<typeof groups.setMember>[2] | null>;

type Name = Role | keyof typeof OTHERS;
const people = new Map<Name, { person: RawPerson; socket: RawSocket }>();
// Seven roles and seven others make 14 people, each signed up once with one socket that stays open
// for all tests. What a socket has heard therefore adds up from test to test, and the tests
// compare with a count taken just before.
for (const name of [...ROLES, ...(Object.keys(OTHERS) as Name[])]) {
  const person = await signUpRaw(server, name);
  people.set(name, { person, socket: await openRawSocket(server, person) });
}
/**
 * expect.fail throws, so callers get an entry that is never undefined.
 */
const of = (name: Name) => people.get(name) ?? expect.fail(`Nobody is called ${name}`);
const numberOf = (name: Name) => of(name).person.number;
// The friend has every role in the contacts. Without such a tie an invitation is answered as saved
// and yet dropped, and the attempt at inviting would look like a failure for the admin too.
for (const role of ROLES) contacts.befriend(numberOf("friend"), numberOf(role), role);

afterAll(async () => {
  for (const { socket } of people.values()) socket.close();
  await server.stop();
});

/** How hundreds of people stand to each group, besides those above. */
const CROWD: Parameters<typeof groups.setMember>[2][] = [
  { standing: "joined" },
  { standing: "left" },
  { standing: "declined" },
  { standing: "uninvited" },
  { request: "pending" },
  { request: "refused" },
];
const MOST = LIMITS.groupMembers.most;
/** Of each kind that has no limit: strangers ask, and members leave, as they like. */
const MANY = 3 * MOST;
/**
 * Each kind in the crowd names either its standing or its request; this supplies the other, since
 * the insertion below needs both.
 */
const nobody = { standing: "none", request: "none" };
/**
 * One block of MANY numbers for each kind of the crowd. If the most were 100, MANY would be 300
 * and the six kinds would need 1800 accounts. The numbers all have nine digits, so they sort as
 * text just as they do as numbers, which the comparison in fill relies on.
 */
const strangers = Array.from({ length: CROWD.length * MANY }, (_, at) => String(300_000_000 + at));
for (const number of strangers) accounts.create(number, "key", { userName: "Somebody" });

/**
 * Puts the crowd in with one statement for each kind, as calling setMember for thousands would
 * take far longer. The kind at position 2 starts at strangers[2 * MANY], so the blocks don't
 * overlap. The joined stop short of the limit by the number of named people: with a most of 100
 * and 14 people, 86 are put in, and there is room for whoever an attempt lets in.
 */
function fill(groupId: string): void {
  for (const [at, place] of CROWD.entries()) {
    const { standing, request } = { ...nobody, ...place };
    db.run(
      `INSERT INTO groupMembers (groupId, account, standing, request, joinedAt)
       SELECT ?, number, ?, ?, 1 FROM accounts WHERE number >= ? LIMIT ?`,
      ...[groupId, standing, request, strangers[at * MANY] ?? ""],
      standing === "joined" ? MOST - people.size : MANY,
    );
  }
}

/** Each attempt gets a group of its own. */
async function newGroup({ isCrowded = true } = {}): Promise<{ groupId: string; written: string }> {
  const { socket } = of("founder");
  // The founder creates the group and writes in it through his socket, as a phone does, which
  // makes him its creator. The others are put in their places straight in the store.
  const groupId = nextTime();
  await socket.ask("GROUP_CONFIG", { type: "CREATE_GROUPV4", groupId, groupName: "Group" });
  const message = groupMessage("text", { content: "sealed" });
  await socket.ask("GROUP_CONFIG", { type: "CREATE_MESSAGE", groupId, message });
  // The founder and the friend have null for a place and are skipped: he is in already, and the
  // friend has to stay outside to be invited.
  for (const [name, place] of Object.entries({ ...PLACES, ...OTHERS })) {
    if (place) groups.setMember(groupId, numberOf(name as Name), place);
  }
  if (isCrowded) fill(groupId);
  // The visitor gets the key that is valid now, just as if the link had been opened. A link
  // renewed after this would leave him with an old one.
  groups.setMember(groupId, numberOf("visitor"), { linkKey: groups.renewLink(groupId) });
  return { groupId, written: message.created };
}

/**
 * Read from the table itself, so that a column added later is compared by stateOf without a change
 * here.
 */
const columns = db
  .all(z.object({ name: z.string() }), "SELECT name FROM pragma_table_info('groupMembers')")
  .map(({ name }) => name);

/** All that is stored of it. The engine joins the members to one text: row by row, thousands take several times as long. */
const stateOf = (id: string) =>
  JSON.stringify([
    groups.find(id),
    db.get(
      z.object({ members: z.string() }),
      `SELECT json_group_array(json_array(${columns.join()})) AS members FROM groupMembers WHERE groupId = ?`,
      id,
    ),
  ]);

/**
 * What an attempt can refer to and what isn't known before its group exists: the group, the time
 * that names the founder's message, and the number of whoever tries.
 */
interface Context {
  groupId: string;
  written: string;
  me: string;
}
/**
 * A function, because the tables are built once while each role tries in another group, with a
 * message made at that moment.
 */
type Attempt = (context: Context) => object;

/**
 * Roles are listed in the order of ROLES, here and in both tables, since the test joins the
 * successful ones in that order and compares the texts.
 */
const INSIDE = "member invitedAdmin admin";
/**
 * What is given as more comes last and so replaces the type: with { type: "SCREEN_SHOT" } the same
 * message is sent as a SCREEN_SHOT request and not as CREATE_MESSAGE.
 */
const write =
  (type: string, content: unknown = "sealed", more = {}): Attempt =>
  ({ groupId }) => ({
    type: "CREATE_MESSAGE",
    groupId,
    message: groupMessage(type, { content }),
    ...more,
  });
const change =
  (subType: string, fields = {}): Attempt =>
  ({ groupId }) => ({
    type: "CONFIG_CHANGE",
    subType,
    groupId,
    ...fields,
  });
/**
 * What is to be erased is given as a function, because it is either a list with the founder's
 * message, whose time is known only once the group exists, or a word that stands for many messages
 * at once.
 */
const erase =
  (messageId: (context: Context) => unknown, type: string): Attempt =>
  (context) => ({
    type,
    groupId: context.groupId,
    messageId: messageId(context),
    message: groupMessage(type),
  });
/**
 * The message inside bears the type without its suffix: REQUEST_ADD_USER_V4 carries a
 * REQUEST_ADD_USER, while ON_ACCEPT_INVITE stays as it is.
 */
const concerning =
  (type: string, name: Name): Attempt =>
  ({ groupId }) => ({
    type,
    groupId,
    userNumbers: [numberOf(name)],
    message: groupMessage(type.replace("_V4", "")),
  });
/**
 * Serves twice: as the type of the request, and in the place of the message ids as the word for
 * all messages.
 */
const EVERYONE = "GROUP_DELETE_FOR_EVERY_ONE";

/** What is said, who may say it, and the words. One for each type at least. */
const CONFIG: Record<GroupConfigRequest["type"], [what: string, who: string, Attempt][]> = {
  CREATE_GROUPV4: [
    [
      "a group under a taken id",
      "",
      ({ groupId: id }) => ({ type: "CREATE_GROUPV4", groupId: id, groupName: "Mine" }),
    ],
  ],
  REQUEST_ADD_USER_V4: [["inviting", "admin", concerning("REQUEST_ADD_USER_V4", "friend")]],
  ON_ACCEPT_INVITE: [["granting a request", "admin", concerning("ON_ACCEPT_INVITE", "asking")]],
  CREATE_MESSAGE: [
    ["writing", INSIDE, write("text")],
    ["reacting", INSIDE, write("reaction")],
    ["saying that one has joined", INSIDE, write("ADD_USER")],
    ["leaving", INSIDE, (it) => write("REMOVE_USER", it.me)(it)],
    ["putting a member out", "admin", write("REMOVE_USER", numberOf("plain"))],
    ["putting the creator out", "", write("REMOVE_USER", numberOf("founder"))],
    ["a picture as a message", "admin", write("GROUP_IMAGE", "")],
    ["a picture from elsewhere", "", write("GROUP_IMAGE", "https://spy.example/x.png")],
    ["asking a member to be admin", "admin", write("INVITE_USER_AS_ADMIN", numberOf("plain"))],
    ["the admins that are left", "admin", write("REMOVE_ADMIN", () => "")],
    ["a key in the server's name", "", write("KEY_CHANGED", "{}")],
    ["a report in the server's name", "", write("DELIVERY", "{}")],
  ],
  RESEND_MESSAGE: [["writing again", INSIDE, write("text", "sealed", { type: "RESEND_MESSAGE" })]],
  SEND_TO_SPECIFIC_USERS: [
    [
      "writing to one member",
      INSIDE,
      write("text", "sealed", { type: "SEND_TO_SPECIFIC_USERS", to: [numberOf("founder")] }),
    ],
    [
      "putting one out that way",
      "",
      write("REMOVE_USER", numberOf("plain"), {
        type: "SEND_TO_SPECIFIC_USERS",
        to: [numberOf("founder")],
      }),
    ],
  ],
  SCREEN_SHOT: [["a screenshot", INSIDE, write("screenShot", "1", { type: "SCREEN_SHOT" })]],
  DELETE_GROUP: [
    ["deleting the group", "admin", write("DELETE_GROUP", "", { type: "DELETE_GROUP" })],
  ],
  ADD_USERV2: [["accepting", "invited", ({ groupId }) => ({ type: "ADD_USERV2", groupId })]],
  REJECT_GROUP: [["declining", "invited", write("REJECT_GROUP", "", { type: "REJECT_GROUP" })]],
  REMOVE_JOIN_REQUEST: [
    [
      "taking an invitation back",
      "admin",
      ({ groupId }) => ({ type: "REMOVE_JOIN_REQUEST", groupId, userNumber: numberOf("invitee") }),
    ],
    [
      "the same for a member",
      "",
      ({ groupId }) => ({ type: "REMOVE_JOIN_REQUEST", groupId, userNumber: numberOf("plain") }),
    ],
  ],
  GROUP_DELETE_FOR_EVERY_ONE: [
    ["erasing somebody's message", "admin", erase((it) => [it.written], EVERYONE)],
    [
      "erasing one's own messages",
      INSIDE,
      erase(() => "GROUP_DELETE_PARTICIPANT_MESSAGES", EVERYONE),
    ],
    ["erasing all messages", "admin", erase(() => EVERYONE, EVERYONE)],
  ],
  GROUP_DELETE_FOR_ME: [
    ["erasing for oneself", "", erase((it) => [it.written], "GROUP_DELETE_FOR_ME")],
  ],
  CONFIG_CHANGE: [
    ["the name", "admin", change("GROUP_NAME", { groupName: "Other" })],
    ["the description", "admin", change("GROUP_DESCRIPTION", { groupDescription: "Other" })],
    ["the picture", "admin", change("GROUP_IMAGE", { groupImage: "" })],
    ["who can post", "admin", change("WHO_CAN_POST", { whoCanPost: "ADMIN_ONLY" })],
    [
      "asking a member to be admin",
      "admin",
      change("INVITE_USER_AS_ADMIN", { invitedAdmin: numberOf("plain") }),
    ],
    ["an admin's right", "admin", change("REMOVE_ADMIN", { userNumber: numberOf("otherAdmin") })],
    ["the creator's right", "", change("REMOVE_ADMIN", { userNumber: numberOf("founder") })],
    ["accepting to be admin", "invitedAdmin", change("ACCEPT_ADMIN_INVITE")],
    ["declining to be admin", "invitedAdmin", change("REJECT_ADMIN_INVITE")],
  ],
};

const named =
  (name: Name): Attempt =>
  ({ groupId }) => ({ groupId, userNumbers: [numberOf(name)] });
const justTheGroup: Attempt = ({ groupId }) => ({ groupId });

/**
 * The type demands an entry for each event but the two that are excluded, so a new event doesn't
 * compile until somebody has decided here who may use it. GROUP_CONFIG has a table of its own
 * above.
 */
const EVENTS: Record<
  Exclude<EGroupEvents, "GROUP_CONFIG" | "GET_ALL_GROUP_MESSAGES">,
  [who: string, Attempt]
> = {
  // These concern all groups. Once each attempt has left one behind, that takes a busy machine too long.
  GROUP_REVERSE_PIN_TRGIGGERED: [
    `visitor invited removed ${INSIDE}`,
    () => ({ message: groupMessage("DELETE_GROUP") }),
  ],
  ALL_GROUPS_KEY_CHANGEDV3: ["", justTheGroup],

  ON_ACCEPT_INVITE: ["admin", concerning("ON_ACCEPT_INVITE", "asking")],
  // A removed member sees the group as it was then, and a visitor next to nothing.
  GET_GROUP_DETAIL_BY_ID: [`visitor invited removed ${INSIDE}`, justTheGroup],
  GROUP_KEY_CHANGE_BY_ID: [`invited ${INSIDE}`, justTheGroup],
  CHECK_GROUP_INVITE_LINK: ["", () => ({ inviteLink: "https://yarvo.example/group/guessed" })],
  getGrouplink: ["admin", justTheGroup],
  REQUEST_TO_JOIN: ["visitor", justTheGroup],
  addUserDirectToPublicGroup: ["", justTheGroup],
  CANCEL_PENDING_INVITE: ["admin", named("asking")],
  REMOVE_USERS_FROM_REJECTED_LINKS: ["admin", named("refused")],
  REMOVE_USER_FROM_GROUP_USER: [`visitor invited removed ${INSIDE}`, justTheGroup],
};

/**
 * Brings both tables into one shape. An empty "who" stays in the list and means that the attempt
 * has to fail for every role.
 */
const ATTEMPTS = [
  ...Object.entries(EVENTS).map(([event, [who, attempt]]) => ({
    name: event,
    event,
    who,
    attempt,
  })),
  ...Object.entries(CONFIG).flatMap(([type, attempts]) =>
    attempts.map(([what, who, attempt]) => ({
      name: `${type}: ${what}`,
      event: "GROUP_CONFIG",
      who,
      attempt,
    })),
  ),
];

// Lets every role try in a fresh group and notes who had any success. Success shows in one of
// three ways: the answer holds data, the stored state differs, or the founder has heard something.
// An answer that merely says "ok" doesn't count, since some requests are accepted and then
// dropped.
test.each(ATTEMPTS)("$name, by $who", async ({ event, who, attempt }) => {
  const founder = of("founder").socket;
  const gone = of("removed");
  const successful: string[] = [];
  for (const role of ROLES) {
    const { groupId, written } = await newGroup();
    // What the founding of the group still sends has to arrive before the count is taken, or it
    // would pass for an effect of the attempt.
    await founder.settle();
    const [state, heard] = [stateOf(groupId), founder.heard.length];
    const { person, socket } = of(role);
    const reply = await socket.ask(event, attempt({ groupId, written, me: person.number }));
    await founder.settle();
    // A soft expectation lets the remaining roles have their turn, so one run shows every role for
    // which too much was sent.
    expect.soft(JSON.stringify(founder.heard.slice(heard)).length, role).toBeLessThan(MOST_TOLD);
    const { data, response } = recordFrom(reply);
    const isTold = recordFrom(reply).status === "ok" && (isRecord(response) || data !== undefined);
    if (isTold || stateOf(groupId) !== state || founder.heard.length > heard) successful.push(role);
  }
  expect(successful.join(" ")).toBe(who);
  // The removed person's socket has been open since the start, so this covers the attempts of
  // earlier tests too. Only events that he caused himself may be there; one from anybody else
  // would mean that a group still talks to whoever it has put out.
  await gone.socket.settle();
  const told = gone.socket.payloadsOf("GROUP_CONFIG").map(recordFrom);
  expect(told.filter(({ from }) => from !== gone.person.number)).toEqual([]);
});

/** A phone asks these now or never. What else can wait there are word of a new key and the reverse PIN. */
const NEVER_LATE = /^(REQUEST_ADD_USER_V4|DELETE_GROUP):/;

/**
 * Attempts that nobody may make would change nothing anyway and prove nothing here, so those with
 * an empty "who" are left out.
 */
const LATE = ATTEMPTS.filter(
  ({ event, name, who }) => event === "GROUP_CONFIG" && who && !NEVER_LATE.test(name),
);

/** What others may have settled since it was said. An erasure goes no further than its own time. */
const placesIn = (id: string) => {
  // A group that isn't found gives undefined fields instead of an error, so its disappearance
  // shows as a difference.
  const { details, linkKey, isDeleted } = groups.find(id) ?? {};
  const places = groups.membersOf(id).map(({ account, standing, request, isAdmin, ...place }) => {
    return [account, standing, request, isAdmin, place.isInvitedAdmin];
  });
  // Sorted, because the order in which the store returns the members is no part of what is
  // compared.
  return { details, linkKey, isDeleted, places: places.sort() };
};

// Repeats each attempt for the roles that may make it, but dates it a day back while everything in
// the group is dated now. The later decision has to stand, so the places and details must be the
// same as before.
test.each(LATE)("$name, said before all was settled anew, changes nothing", async (late) => {
  const { event, who, attempt } = late;
  for (const role of who.split(" ") as Role[]) {
    const { groupId, written } = await newGroup({ isCrowded: false });
    const now = Date.now();
    const settings = ["GROUP_NAME", "GROUP_DESCRIPTION", "GROUP_IMAGE", "WHO_CAN_POST"];
    // Each of the four settings counts as chosen just now, which makes a choice from yesterday the
    // older one.
    const chosenAt = Object.fromEntries(settings.map((name) => [name, now]));
    groups.setDetails(groups.find(groupId) ?? expect.fail(), { chosenAt });
    // Whoever is merely invited gets no time of joining, and the rest joined now. Invitations and
    // admissions are dated now as well, so an answer given yesterday can't belong to them.
    db.run(
      `UPDATE groupMembers SET joinedAt = iif(standing = 'invited', 0, ?1), invitedAt = ?1, allowedAt = ?1
       WHERE groupId = ?2`,
      now,
      groupId,
    );
    const before = placesIn(groupId);
    const { person, socket } = of(role);
    const said = recordFrom(attempt({ groupId, written, me: person.number }));
    const saidAt = now - DAY;
    const message = { ...recordFrom(said.message), created: String(saidAt), time: String(saidAt) };
    const times = { chosenAt: saidAt, acceptedAt: saidAt };
    // The old time goes into the request and, where there is one, into its message, since some
    // requests such as ADD_USERV2 carry no message.
    await socket.ask(event, { ...said, ...times, ...(said.message !== undefined && { message }) });
    expect(placesIn(groupId), role).toEqual(before);
  }
});

test.each(["left", "declined"])(
  "what a group shows of itself stays short, however many have %s",
  async (standing) => {
    const { groupId } = await newGroup();
    // Five of the crowd's six kinds get the same standing. That is fifteen times the number of
    // members that a group may have, and the answer still has to stay below 50,000 characters.
    db.run(
      "UPDATE groupMembers SET standing = ? WHERE groupId = ? AND standing NOT IN ('joined', 'invited')",
      ...[standing, groupId],
    );
    const shown = await of("founder").socket.ask("GET_GROUP_DETAIL_BY_ID", { groupId });
    expect(JSON.stringify(shown).length).toBeLessThan(50_000);
  },
);

test("of all who have left a group or ask to join it, it shows those who did so last", async () => {
  const { groupId } = await newGroup();
  // Those who ask are now also among those who have left, so both lists have thousands of earlier
  // candidates before the two people below are added.
  db.run(
    "UPDATE groupMembers SET standing = 'left' WHERE groupId = ? AND request = 'pending'",
    groupId,
  );
  // One leaves and the other asks to join, after all the rest. The one who asks needs the current
  // link key first, or the request would be refused.
  const [leaver, visitor] = [of("member"), of("removed")];
  const message = groupMessage("REMOVE_USER");
  await leaver.socket.ask("GROUP_CONFIG", { type: "CREATE_MESSAGE", groupId, message });
  groups.setMember(groupId, visitor.person.number, { linkKey: groups.renewLink(groupId) });
  await visitor.socket.ask("REQUEST_TO_JOIN", { groupId });
  const shown = await of("founder").socket.ask("GET_GROUP_DETAIL_BY_ID", { groupId });
  // Both lists come as JSON in a text, so the number is looked for within the text.
  expect(shown).toMatchObject({
    response: {
      users: expect.stringContaining(leaver.person.number),
      pendingRequests: expect.stringContaining(visitor.person.number),
    },
  });
});
