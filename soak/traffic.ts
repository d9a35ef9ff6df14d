/** What people do: a row says how it is done on a phone, and what it means for the messages. */
import { REACTION_KEYS } from "@/wire/records/reactions";
import { type Deed, type Expected, type Held, labelOf, type Presence } from "./model";
import type { Random } from "./random";
import type { Hands } from "./stage";

export interface Turn {
  /** Counts up through the run. */
  step: number;
  random: Random;
  chatId: string;
  me: string;
  members: readonly string[];
  /** Who may erase for everyone what others wrote; in a pair both may. */
  admins: readonly string[];
  /** What my phone held a moment ago. */
  held: readonly Held[];
}

export interface Plan extends Deed {
  /** False when the deed's message was already gone. */
  perform(hands: Hands): Promise<boolean>;
}

export interface Traffic {
  weight: number;
  /** Nothing when the phone holds no message that fits. */
  plan(turn: Turn): Plan | undefined;
}

/** How many of the newest messages count as recent: these may still be on their way. */
const RECENT = 3;

function onRecent(
  plan: (target: Held, turn: Turn) => Plan,
  fits: (message: Held, turn: Turn) => boolean = () => true,
): Traffic["plan"] {
  return (turn) => {
    const recent = turn.held.filter((message) => fits(message, turn)).slice(-RECENT);
    if (recent.length === 0) return undefined;
    const target = turn.random.pick(recent);
    return { label: labelOf(target), ...plan(target, turn) };
  };
}

function goneForAll(message: Expected): void {
  message.on = {};
}

function leaveOpen({ on }: Expected, people: readonly string[], as: Presence = "either"): void {
  for (const person of people) if (on[person] === "there") on[person] = as;
}

/**
 * One that hadn't been acknowledged may or may not have left. What was changed of it by then goes with it, since an edit
 * would bring the others words that they never had.
 */
function goneForMe(message: Expected, mine: Held, { me, members }: Turn): void {
  const isChanged = mine.isEdited || mine.reactions[me] !== undefined;
  if (!mine.isSent) leaveOpen(message, members, isChanged ? "unknown" : "either");
  message.on[me] = "gone";
}

const compose =
  (hand: "write" | "sendPicture" | "sendVoiceNote" | "forwardPicture", verb: string) =>
  ({ step, chatId, members }: Turn): Plan => {
    const label = `m${step}`;
    return {
      says: `${verb} ${label}`,
      label,
      perform: (hands) => hands[hand](chatId, label),
      apply(message) {
        message.text = label;
        for (const member of members) message.on[member] = "there";
      },
    };
  };

function answer(target: Held, turn: Turn): Plan {
  const { apply, ...written } = compose("write", `answers ${labelOf(target)} with`)(turn);
  return {
    ...written,
    perform: (hands) => hands.answer(target, `m${turn.step}`),
    apply(message, label) {
      apply(message, label);
      message.quotes = labelOf(target);
    },
  };
}

function edit(target: Held, { step }: Turn): Plan {
  const text = `${labelOf(target)} as of ${step}`;
  return {
    says: `edits "${target.text}" into "${text}"`,
    perform: (hands) => hands.edit(target, text),
    apply(message) {
      message.text = text;
      message.isEdited = true;
    },
  };
}

function react(target: Held, { me, random }: Turn): Plan {
  const key = random.pick(REACTION_KEYS.slice(0, 3));
  const isTakenBack = target.reactions[me] === key;
  return {
    says: `${isTakenBack ? "takes back" : "gives"} ${key} on ${labelOf(target)}`,
    perform: (hands) => hands.react(target, key),
    apply(message) {
      message.reactions[me] = isTakenBack ? undefined : key;
    },
  };
}

const eraseForMe = (target: Held, turn: Turn): Plan => ({
  says: `erases ${labelOf(target)} for me`,
  perform: (hands) => hands.eraseMessage(target, "eraseForMe"),
  apply: (message) => goneForMe(message, target, turn),
});

const eraseForEveryone = (target: Held): Plan => ({
  says: `erases ${labelOf(target)} for everyone`,
  perform: (hands) => hands.eraseMessage(target, "eraseForEveryone"),
  apply: goneForAll,
});

const eraseChatForMe = (turn: Turn): Plan => ({
  says: "erases the chat for me",
  perform: (hands) => hands.eraseChat(turn.chatId, "eraseForMe"),
  apply(message, label) {
    const mine = turn.held.find((held) => labelOf(held) === label);
    if (mine && !mine.isFromOtherDevice) goneForMe(message, mine, turn);
    // Either the message was on its way here, and may come before the erasure or after it. Or it is
    // here, and my other device hasn't heard that it has left: messages that wait there to be sent
    // are spared.
    else leaveOpen(message, [turn.me]);
  },
});

function eraseChatForEveryone({ chatId, me, admins }: Turn): Plan | undefined {
  if (!admins.includes(me)) return undefined;
  return {
    says: "erases the chat for everyone",
    perform: (hands) => hands.eraseChat(chatId, "eraseForEveryone"),
    apply: goneForAll,
  };
}

export const TEXT_TRAFFIC: readonly Traffic[] = [
  { weight: 18, plan: compose("write", "writes") },
  { weight: 4, plan: onRecent(answer) },
  { weight: 10, plan: onRecent(edit, ({ author, hasText }, { me }) => hasText && author === me) },
  { weight: 10, plan: onRecent(react) },
  { weight: 3, plan: onRecent(eraseForMe) },
  {
    weight: 3,
    plan: onRecent(eraseForEveryone, ({ author }, { me, admins }) =>
      [author, ...admins].includes(me),
    ),
  },
  { weight: 1, plan: eraseChatForMe },
  { weight: 1, plan: eraseChatForEveryone },
];

export const TRAFFIC: readonly Traffic[] = [
  ...TEXT_TRAFFIC,
  { weight: 6, plan: compose("sendPicture", "sends the picture") },
  { weight: 3, plan: compose("sendVoiceNote", "sends the voice note") },
  { weight: 2, plan: compose("forwardPicture", "forwards a picture as") },
];
