/** Conditions on the rows of the socket's queue. */
import { EConvoType, EGroupEvents, EGroupTypes, EMsgTypes, EScoketEvents } from "@/wire/enums";
import { hasTrait, typesWith } from "@/wire/messageTypes";

const oneOf = (...names: readonly string[]) =>
  `IN (${names.map((name) => `'${name}'`).join(", ")})`;
const field = (path: string) =>
  `ifnull(iif(json_valid(eventData), eventData ->> '${path}', ''), '')`;
const NAME = "ifnull(eventName, '')";

/** An edit or a reaction. Whoever lacks the message that it changes has no business with it. */
export const AMENDS_MESSAGE = `${field("$.message.type")} ${oneOf(
  ...typesWith("alike").filter((type) => hasTrait(type, "amendment")),
)}`;

/**
 * The moment from which a length runs where the event arrives: a mute's, or that of a message which has been opened. And that
 * of an end to a mute, which has to be later.
 */
export const MEASURED_FROM = `CASE
  WHEN ${field("$.type")} ${oneOf(EConvoType.MUTE, EConvoType.UNMUTE)} THEN ${field("$.chosenAt")}
  WHEN ${field("$.message.type")} = '${EMsgTypes.bubbleMessageSeen}' THEN ${field("$.message.created")}
  ELSE '' END`;

/** Events about chats. The others tell of the account itself, and of its friends. */
export const ABOUT_CHATS = `${NAME} ${oneOf(
  EScoketEvents.chatConfig,
  EScoketEvents.convoConfig,
  EScoketEvents.UPDATE_SENT_STATUS,
  EScoketEvents.DELETE_MULTIPLE_MESSAGES,
  EScoketEvents.GROUP_MESSAGES_REMOVE_MESSAGES_BY_ID,
  EScoketEvents.REMOVE_USER_FROM_PENDING_DOWNLOADS,
  EGroupEvents.GROUP_CONFIG,
  "removeFileReference",
)}`;

export const TELLS_OF_REVERSE_PIN = `${NAME} ${oneOf(
  EScoketEvents.REVERSE_PIN_TRIGGERED,
  EGroupEvents.GROUP_REVERSE_PIN_TRGIGGERED,
)}`;

/**
 * Friends and groups still show what was erased for them, and hear of it after all. So does the server of
 * deleted calls, and of a lost device that is to be signed out.
 */
export const OUTLASTS_ERASURE = `(
  ${TELLS_OF_REVERSE_PIN}
  OR ${NAME} ${oneOf(EScoketEvents.DELETE_CALLS, "logoutUser")}
  OR ${field("$.type")} ${oneOf(EConvoType.DELETEFOREVEYONE, EGroupTypes.GROUP_DELETE_FOR_EVERY_ONE)}
  OR ${field("$.message.type")} ${oneOf(EMsgTypes.conversationDeleted, EMsgTypes.deleteMessages)})`;
