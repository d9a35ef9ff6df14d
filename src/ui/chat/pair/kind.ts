/** The chat of two people, and the note to self. */
import { addEditMessage } from "@/messaging/send/edit";
import { resendMessage } from "@/messaging/send/send";
import type { ChatScreenParams } from "@/services/chat/routes";
import { EMsgTypes } from "@/wire/enums";
import {
  deleteMessageForMe,
  deleteMessagesForEveryone,
  mayEraseForEveryone,
} from "../message/erasing";
import { createChatSession } from "../session/createSession";
import type { ChangeRules, ChatKind, FooterFace } from "../session/types";
import { readPairDetails } from "./details";
import { followOpenPair, followPairInFront } from "./following";
import { reactForPartner } from "./reacting";
import { areaToWrite, mayWriteToPartner, sendMediaToPartner, sendToPartner } from "./sending";
import type { PairSession, PairState } from "./state";
import { initialPairState } from "./state";
import { changePairTimer } from "./timer";
import { writingFactsOf } from "./writingFacts";
import { writingAreaOf } from "./writingRules";

/**
 * The composer, the contact card and the selection have faces of their own; whatever else the
 * writing rules answer is drawn as "closed".
 */
function footerFace(state: PairState): FooterFace {
  const area = writingAreaOf(writingFactsOf(state));
  return area === "composer" || area === "contactCard" || area === "selection" ? area : "closed";
}

/**
 * Whether captures are blocked: always, unless the partner has turned protection off, and nothing
 * disappears.
 */
function blocksCapture({ chat, peer, bubbleDuration }: PairState): boolean {
  // A missing entry for the partner isn't `false`, so it blocks as well. Once his entry is
  // `false`, the timer decides: 0 lets captures through, 30 blocks them.
  return chat.enableChatLock[peer.person.userNumber] !== false || bubbleDuration > 0;
}

/**
 * One rule for each kind of change, looked up by name in `takesChange`. A rule gets the state and
 * the messages concerned, though only the one for erasure looks at the messages.
 */
const TAKES: ChangeRules<PairState> = {
  answer: (state) => areaToWrite(state) === "composer",
  // Asks the same as for an answer but tells `areaToWrite` that a message is being amended, so the
  // two results may differ.
  [EMsgTypes.editMessage]: (state) => areaToWrite(state, { isAmending: true }) === "composer",
  // During a block it stays on its author's phone, where he can also take it back.
  [EMsgTypes.reaction]: () => true,
  erasure: mayEraseForEveryone,
};

/**
 * Gives the general session everything in which a pair's chat goes its own way. The table is
 * shared by all pair sessions, so what belongs to one chat has to come in through the arguments.
 */
const PAIR: ChatKind<PairState> = {
  footerFace,
  mayWrite: mayWriteToPartner,
  takesChange: (state, change, messages) => TAKES[change](state, messages),
  blocksCapture,
  send: sendToPartner,
  sendMedia: sendMediaToPartner,
  // Sending again and editing work from the message alone, so the state is taken only to fit the
  // common signature.
  sendAgain: (_state, message) => resendMessage(message),
  edit: (_state, stored, text) => addEditMessage(stored, text),
  eraseForMe: deleteMessageForMe,
  eraseForEveryone: deleteMessagesForEveryone,
  react: reactForPartner,
  changeTimer: changePairTimer,
  readDetails: readPairDetails,
  whileOpen: followOpenPair,
  whileInFront: followPairInFront,
};

export function createPairSession(params: ChatScreenParams): PairSession {
  // The last argument follows from where the chat was opened: "goback" with `isFromSpam`,
  // otherwise "poptotop".
  return createChatSession(
    PAIR,
    initialPairState(params),
    params.isFromSpam ? "goback" : "poptotop",
  );
}
