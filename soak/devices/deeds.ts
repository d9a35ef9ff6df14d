/** What people do on one of their devices, by the functions that the screens call. */
import type { MessageRecord } from "@/wire/records/message";
import { REACTION_KEYS } from "@/wire/records/reactions";
import type { Random } from "../random";
import type { Hands } from "./hands";

export interface Doer {
  hands: Hands;
  chatId: string;
  /** The other of a pair. */
  partner: string | undefined;
  random: Random;
  step: number;
}

interface Deed {
  weight: number;
  /** Says what was done; nothing when nothing fitted. */
  perform(doer: Doer): Promise<string | undefined>;
}

async function recent(
  { hands, chatId, random }: Doer,
  fits: (row: MessageRecord) => boolean = () => true,
): Promise<MessageRecord | undefined> {
  const rows = await hands.dbService.getMessagebyChatId(chatId);
  const last = rows
    .filter((row) => row.type === "text" && row.content && !row.isMsgDeleted && fits(row))
    .toSorted((one, other) => Number(one.created) - Number(other.created))
    .slice(-3);
  return last.length > 0 ? random.pick(last) : undefined;
}

const write: Deed = {
  weight: 14,
  async perform({ hands, chatId, partner, step, random }) {
    const text = `m${step}`;
    const disappearsAfter = random.below(5) === 0 ? 3600 : 0;
    if (partner) await hands.sendText({ to: partner, text, disappearsAfter });
    else await hands.groupActions.write({ groupId: chatId, text, disappearsAfter });
    return `writes ${text}`;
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
    const row = await recent(doer, ({ isMine, isMsgSent }) => (isMine ? isMsgSent : !isForAll));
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
  perform: ifStored("reads", ({ hands, chatId }) => hands.markRead(chatId)),
};
const pin: Deed = {
  weight: 3,
  perform: ifStored("toggles the pin", ({ hands, chatId }) => hands.togglePin(chatId)),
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

export const DEEDS: readonly Deed[] = [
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
