/** What people do on one of their devices, by the functions that the screens call. */
import { setTimeout as pause } from "node:timers/promises";
import { eventually } from "@testing/phones/chatting";
import { vi } from "vitest";
import { typed } from "@/core/typed";
import type { FriendRecord } from "@/wire/records/friend";
import type { MessageRecord } from "@/wire/records/message";
import { REACTION_KEYS } from "@/wire/records/reactions";
import type { Random } from "../random";
import { getIn, type Hands } from "./hands";

export interface Doer {
  hands: Hands;
  /** Both devices of the person who acts. */
  own: readonly Hands[];
  chatId: string;
  /** The other person. */
  other: string;
  /** The other person, but only in the chat of the two. */
  partner: string | undefined;
  /** The devices of the other person. */
  theirs: readonly Hands[];
  random: Random;
  step: number;
  isAway: boolean;
  /** His other device is here too. */
  isWhole: boolean;
}

interface Deed {
  weight: number;
  /** Without the server's answer, this deed is half done: the server has granted it, and nobody is told. */
  isRequest?: true;
  /** Says what was done; nothing when nothing fitted. */
  perform(doer: Doer): Promise<string | undefined>;
}

async function recent(
  { hands, chatId, random }: Doer,
  fits: (row: MessageRecord) => boolean = () => true,
): Promise<MessageRecord | undefined> {
  const rows = await hands.dbService.getMessagebyChatId(chatId);
  // An edit or a reaction to a message that was refused waits until its author sends the message again.
  const wasRefused = (row: MessageRecord) =>
    row.isMine && !row.isMsgSent && !row.isMessageDelivered;
  const last = rows
    .filter((row) => row.type === "text" && row.content && !row.isMsgDeleted)
    .filter((row) => !wasRefused(row) && fits(row))
    .toSorted((one, other) => Number(one.created) - Number(other.created))
    .slice(-3);
  return last.length > 0 ? random.pick(last) : undefined;
}

const write: Deed = {
  weight: 14,
  async perform(doer) {
    const { hands, chatId, partner, step, random } = doer;
    const text = `m${step}`;
    const quoted = random.below(4) === 0 ? await recent(doer) : undefined;
    const metaData = quoted ? { replyingTo: quoted.created } : {};
    // Messages with the shorter timer run out by the end of the round. In a group each device has its own clock.
    const disappearsAfter = random.pick([0, 0, 0, partner ? 60 : 3600, 3600]);
    const written = { text, metaData, disappearsAfter };
    if (partner) await hands.sendText({ to: partner, ...written });
    else await hands.groupActions.write({ groupId: chatId, ...written });
    const reply = quoted ? `, in reply to ${quoted.content}` : "";
    return `writes ${text} for ${disappearsAfter}${reply}`;
  },
};

const edit: Deed = {
  weight: 3,
  async perform(doer) {
    const { hands, partner, step } = doer;
    const row = await recent(doer, ({ isMine }) => isMine);
    if (!row) return;
    const text = `${row.content.split(" ")[0]} as of ${step}`;
    await (partner ? hands.addEditMessage(row, text) : hands.groupActions.edit(row, text));
    return `edits ${text}`;
  },
};

const react: Deed = {
  weight: 4,
  async perform(doer) {
    const { hands, partner, random } = doer;
    const row = await recent(doer);
    if (!row) return;
    const friend = partner ? await hands.dbService.getFriendByNumber(partner) : null;
    const key = random.below(3) === 0 ? undefined : random.pick(REACTION_KEYS.slice(0, 2));
    await hands.setOwnReaction(row, key, friend ?? undefined);
    return `reacts to ${row.content} with ${key}`;
  },
};

const erase: Deed = {
  weight: 4,
  async perform(doer) {
    const { hands, chatId, partner, random } = doer;
    const isForAll = random.below(2) === 0;
    const row = await recent(doer, ({ isMine }) => isMine || !isForAll);
    if (!row) return;
    const how = isForAll ? "eraseForEveryone" : "eraseForMe";
    const route = { account: hands.userNumber, chatId };
    if (partner) await hands.clearUpAfter(await hands[how](route, [row.created]), route);
    else await hands.groupActions[how](chatId, [row]);
    return `${how} ${row.content}`;
  },
};

const ifStored =
  (what: string, act: (doer: Doer) => unknown): Deed["perform"] =>
  async (doer) => {
    if (!(await doer.hands.dbService.getConversationsbyId(doer.chatId))) return undefined;
    const said = await act(doer);
    return typeof said === "string" ? said : what;
  };

const read: Deed = {
  weight: 8,
  perform: ifStored("reads", async ({ hands, chatId }) => {
    hands.markRead(chatId);
    const rows = await hands.dbService.getMessagebyChatId(chatId);
    for (const row of rows) if (!row.isMine) await hands.startClock(row);
  }),
};

const empty: Deed = {
  weight: 1,
  perform: ifStored("erases it all for himself", async ({ hands, own, chatId, partner }) => {
    if (!partner) return hands.groupActions.eraseAllForMe(chatId);
    // A message that is yet to be sent, or has left without an answer, may stay on one of the two devices alone.
    for (const { dbService } of own) {
      const rows = await dbService.getMessagebyChatId(chatId);
      if (rows.some((row) => row.isMine && !row.isMsgSent)) return "has yet to send something";
    }
    return hands.eraseChatForMe(chatId);
  }),
};
const emptyForAll: Deed = {
  weight: 1,
  perform: ifStored("erases it all for everyone", async (doer) => {
    const { hands, chatId, partner } = doer;
    if (partner) return hands.eraseChatForEveryone(chatId);
    if ((await standingIn(doer)) !== "admin") return "may not erase it all for everyone";
    return hands.groupActions.eraseAllForEveryone(chatId);
  }),
};
const eraseOwn: Deed = {
  weight: 1,
  perform: ifStored("erases his own", async ({ hands, chatId, partner, random }) => {
    if (partner) return "has only single messages to erase";
    const how = random.pick(["eraseOwnForMe", "eraseOwnForEveryone"] as const);
    await hands.groupActions[how](chatId);
    return how;
  }),
};
const pin: Deed = {
  weight: 3,
  perform: ifStored("pins", async ({ hands, chatId, random }) => {
    const isPinned = random.below(2) === 0;
    await hands.setPinned(chatId, isPinned);
    return `sets pin ${isPinned}`;
  }),
};
const favour: Deed = {
  weight: 3,
  perform: ifStored("favours", async ({ hands, chatId, random }) => {
    const isFavorite = random.below(2) === 0;
    await hands.setFavorite(chatId, isFavorite);
    return `sets favourite ${isFavorite}`;
  }),
};
const mute: Deed = {
  weight: 3,
  perform: ifStored("mutes", ({ hands, chatId }) => {
    const minutes = hands.isMuted(chatId) ? 0 : 480;
    hands.muteFor(chatId, minutes);
    return `mutes for ${minutes}`;
  }),
};
const timer: Deed = {
  weight: 3,
  perform: ifStored("sets the timer", async ({ hands, chatId, partner, random }) => {
    const seconds = random.pick([0, 3600, 86_400]);
    if (partner) await hands.setChatTimer({ account: hands.userNumber, chatId }, seconds);
    else await hands.groupActions.setTimer(chatId, seconds);
    return `sets the timer to ${seconds}`;
  }),
};

const lock: Deed = {
  weight: 2,
  async perform({ hands, chatId, partner, random }) {
    const chat = await hands.dbService.getConversationsbyId(chatId);
    if (!partner || !chat || (chat.offlineLocked && chat.offlineLockedBy !== hands.userNumber))
      return;
    const isLocked = random.below(2) === 0;
    await hands.setOfflineLock(partner, isLocked);
    return `sets the offline lock ${isLocked}`;
  },
};

/** For deeds that need the server's answer at once. */
const whenHere =
  (act: (doer: Doer & { partner: string }) => Promise<string>): Deed["perform"] =>
  async ({ partner, ...doer }) =>
    partner && !doer.isAway ? act({ ...doer, partner }) : undefined;

const phaseOf = ({ currentCall }: Hands) => currentCall.get()?.phase;

async function sees(hands: readonly Hands[], ...phases: (string | undefined)[]) {
  const deadline = Date.now() + 2000;
  while (Date.now() < deadline) {
    const found = hands.find((it) => phases.includes(phaseOf(it)));
    if (found) return found;
    await pause(20);
  }
  return undefined;
}

let lastPress = 0;

/** Each press comes long after the one before. */
function press({ callsHere }: Hands, friend: FriendRecord): Promise<void> {
  lastPress += 10_000;
  const clock = vi.spyOn(performance, "now").mockReturnValue(lastPress);
  const placed = callsHere.newInitCall(friend, friend.userNumber, true);
  clock.mockRestore();
  return placed;
}

const call: Deed = {
  // Its notice leaves behind a question to the server, and a kill between the two loses it.
  isRequest: true,
  weight: 3,
  perform: whenHere(async ({ hands, partner, theirs, random }) => {
    const friend = await hands.dbService.getFriendByNumber(partner);
    const ending = random.pick(["given up", "declined", "answered"]);
    const hangsUpFirst = random.below(2) === 0;
    if (!friend) return "has nobody to call";
    await press(hands, friend);
    const rung = await sees(theirs, "incoming");
    if (rung && ending === "declined") rung.callControls.declineCall();
    else if (rung && ending === "answered") {
      await rung.callControls.answerCall();
      await sees([hands], "connected", "ended");
      (hangsUpFirst ? hands : rung).callControls.hangUp();
    } else hands.callControls.hangUp();
    await sees([hands], "ended", undefined);
    // The clock doesn't leap while it rings, and nobody is killed before its notice has left.
    for (const it of theirs) await sees([it], "ended", undefined);
    await pause(200);
    return `calls, which is ${rung ? ending : "not heard"}`;
  }),
};

/** Deletes the newest call, from the list or only from its chat. */
const forgetCall: Deed = {
  weight: 3,
  async perform({ hands, chatId, random }) {
    const [latest] = await hands.dbService.getAllCallLogs();
    const calls = (await hands.dbService.getAllCallMessages()).filter(
      ({ conversationId }) => conversationId === chatId,
    );
    const created = calls.at(-1)?.created;
    if (!latest || !created) return;
    if (random.below(2) === 0) {
      await hands.hideCalls(chatId, [created]);
      return `takes call ${created} out of the chat`;
    }
    await hands.deleteCalls([latest]);
    return `deletes call ${latest.id}`;
  },
};

const rename: Deed = {
  isRequest: true,
  weight: 1,
  perform: whenHere(async ({ hands, partner, step }) => {
    const { status } = await hands.renameContact(partner, `Friend ${step}`);
    return `renames the contact to ${step}: ${status}`;
  }),
};

const renameSelf: Deed = {
  isRequest: true,
  weight: 1,
  perform: whenHere(async ({ hands, step }) => {
    await hands.saveName(`Self ${step}`);
    return `takes the name ${step}`;
  }),
};

const guard: Deed = {
  weight: 3,
  async perform({ hands, partner, random }) {
    if (!partner) return;
    if (random.below(2) === 0) {
      const mode = random.pick(["OFF", "BLOCK_EVERYONE"] as const);
      await hands.saveScreenshotPolicy({ mode, excludedNumbers: [], specificNumbers: [] });
      return `sets the screenshot policy to ${mode}`;
    }
    const numbers = random.below(2) === 0 ? [] : [partner];
    await hands.saveBlockUponScreenshot(numbers);
    return `locks out upon screenshots ${numbers}`;
  },
};

const changePin: Deed = {
  isRequest: true,
  weight: 4,
  perform: whenHere(async ({ hands, own, isWhole, random }) => {
    const pin = typed(String(1000 + random.below(9000)));
    await getIn(hands);
    // Until a device has heard of a new PIN, it takes it for a wrong guess, and a few of these lock it.
    for (const { socketState } of isWhole ? own : [hands]) {
      await eventually(() => socketState.get()).toBe("connected");
    }
    hands.admitOwner(hands.userNumber, hands.pin);
    await hands.savePin(pin);
    for (const device of own) {
      device.pin = pin;
      if (!isWhole) continue;
      const { globalState } = device;
      const hasHeard = () => globalState.isPinChanged || !globalState.currentUser;
      if (device !== hands) await eventually(hasHeard).toBeTruthy();
      await getIn(device);
    }
    return `changes the PIN to ${pin}`;
  }),
};

const standingIn = async ({ hands, chatId }: Doer, user = hands.userNumber) => {
  const group = await hands.dbService.getConversationsbyId(chatId);
  return group ? hands.groupStanding(group, user) : undefined;
};

/**
 * Somebody who has left is invited back by the group's founder. The group refuses changes that an
 * absent device made before it heard of the leaving, and they stay on that device alone.
 */
const comeOrGo: Deed = {
  weight: 3,
  async perform(doer) {
    const { hands, chatId, partner, other, isAway } = doer;
    if (partner || isAway) return;
    const standing = await standingIn(doer);
    if (standing === "invited") {
      await hands.groupActions.accept(chatId);
      return "accepts the invitation";
    }
    if (standing === "member") {
      if (!doer.isWhole) return;
      await hands.groupActions.leave(chatId);
      return "leaves";
    }
    if (standing !== "admin" || (await standingIn(doer, other)) !== "left") return;
    await hands.groupActions.invite(chatId, [other]);
    return "invites the other";
  },
};

export async function perform(deed: Deed, doer: Doer): Promise<string | undefined> {
  const isIn = doer.partner || ["admin", "member"].includes((await standingIn(doer)) ?? "");
  return isIn || deed === comeOrGo ? deed.perform(doer) : undefined;
}

export const DEEDS: readonly Deed[] = [
  call,
  forgetCall,
  emptyForAll,
  comeOrGo,
  guard,
  rename,
  renameSelf,
  changePin,
  empty,
  eraseOwn,
  lock,
  write,
  edit,
  react,
  erase,
  read,
  pin,
  favour,
  mute,
  timer,
];
