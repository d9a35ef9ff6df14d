import { EMsgTypes } from "@/wire/enums";
import type { TypeWith } from "@/wire/messageTypes";
import type { Rule } from "../arrivals/incoming";
import * as decoders from "./content/decoders";
import * as changes from "./effects/changes";
import { processIncomingReactionMessage } from "./reactions/intake";

/** What means the same in every kind of chat, whichever way it arrives. Each kind adds its own. */
export const COMMON_RULES = {
  [EMsgTypes.text]: { decode: decoders.decodeText },
  [EMsgTypes.image]: { decode: decoders.decodeMedia },
  [EMsgTypes.multiImages]: { decode: decoders.decodeMedia },
  [EMsgTypes.video]: { decode: decoders.decodeMedia },
  [EMsgTypes.voice]: { decode: decoders.decodeMedia },
  [EMsgTypes.file]: { decode: decoders.decodeMedia },
  [EMsgTypes.vemmoMediaFile]: { decode: decoders.decodeMedia },
  [EMsgTypes.shareContact]: { decode: decoders.decodeCard },
  [EMsgTypes.groupLink]: { decode: decoders.decodeCard },
  [EMsgTypes.sticker]: { decode: decoders.decodeSticker },

  [EMsgTypes.vemmoMeta]: { handle: changes.processCompanionKey, takesOwnCopy: true },
  // If an edit or a reaction were applied a second time, it would undo the one that came after it.
  [EMsgTypes.editMessage]: { handle: changes.processIncomingEditMessageEvent, actsOnce: true },
  [EMsgTypes.reaction]: { handle: processIncomingReactionMessage, actsOnce: true },
} satisfies Record<TypeWith<"content" | "alike">, Rule> & Record<string, Rule>;
