/*
 * Gathers the database operations on messages into the single object `messageOperations`. A module
 * that is spread whole turns whatever it exports into an operation. Where a module also exports
 * constants or helpers for its neighbours, these are first split off by destructuring, and only
 * the rest is spread. From other modules single functions are imported by name, which keeps their
 * remaining exports out, as with `heldChangesOf` in `leaving`.
 */
import * as add from "./add";
import * as calls from "./delete/calls";
import * as chats from "./delete/chats";
import {
  getErasuresOf,
  isClosedUpTo,
  isErasedUpTo,
  recordErasureOfAll,
  reopenAll,
} from "./delete/erasures";
import { deleteNotedFiles } from "./delete/files";
import {
  dropOldMarkers,
  isMessageKnown,
  isMessageMarked,
  keepOutNamed,
  markMessageKnown,
} from "./delete/markers";
import { getLastExchange, getNewestHad, stampErasure } from "./delete/reach";
import * as selected from "./delete/selected";
import * as uncalledErasures from "./delete/uncalled";
import * as upTo from "./delete/upTo";
import * as delivery from "./delivery";
import * as extracts from "./extracts";
import * as holding from "./holding";
import * as ifRefused from "./ifRefused";
import { noticeUnread } from "./keyNotice";
import * as lastMessage from "./lastMessage";
import * as latestChanges from "./latestChanges";
import { whileLeaving } from "./leaving";
import * as lookups from "./lookups";
import * as metaData from "./media/metaData";
import * as transfer from "./media/transfer";
import * as usage from "./media/usage";
import * as wipes from "./media/wipes";
import * as pages from "./pages";
import { editRepliedMessagesByCreated } from "./replies";
import * as search from "./search";
import { dateReversePin, mendStampsAhead } from "./stampsAhead";
import { mendStampsBehind } from "./stampsBehind";
import * as timers from "./timers";
import * as uncalled from "./uncalled";
import * as update from "./update";

// What `uncalled.ts` takes from these files is no operation.
const { RAN_OUT, ...timerOperations } = timers;
/**
 * A name listed here is missing from the rest object. An export of `pages` that isn't listed is
 * published with `pageOperations`.
 */
const {
  NO_REACTION,
  BY_TIME,
  newestFirst,
  NO_LIMIT,
  assemble,
  callLogs,
  NO_LOGS,
  ...pageOperations
} = pages;
const { pathsIn, ...usageOperations } = usage;
const { extendMetaData, ...metaDataOperations } = metaData;
const { NEWEST_FIRST, inOwnChat, pendingMessages, countUpTo, ...lookupOperations } = lookups;
const { ACCEPTED, own, ...deliveryOperations } = delivery;
/**
 * `forgetVersions` runs nothing: it returns a statement for the commit that removes the messages.
 * The operations that stay read or write by themselves.
 */
const { forgetVersions, ...refusalOperations } = ifRefused;
const { sideRemovals, ...chatOperations } = chats;

/**
 * Of two entries with the same name the later one wins, without a warning at run time, so the
 * order counts wherever names meet. `getMessageById` and `getMessagesByTimeRange` are second
 * names: `lookupOperations` also brings these functions under their own.
 */
export const messageOperations = {
  ...add,
  ...update,
  ...lookupOperations,
  ...search,
  getMessageById: lookups.getConversationLastMessage,
  getMessagesByTimeRange: lookups.getMessagebyChatId,
  ...pageOperations,
  ...lastMessage,
  ...latestChanges,
  editRepliedMessagesByCreated,
  ...refusalOperations,
  ...deliveryOperations,
  ...timerOperations,
  ...selected,
  isMessageKnown,
  isMessageMarked,
  keepOutNamed,
  markMessageKnown,
  dropOldMarkers,
  noticeUnread,
  whileLeaving,
  ...chatOperations,
  deleteNotedFiles,
  stampErasure,
  getNewestHad,
  getLastExchange,
  ...upTo,
  isClosedUpTo,
  isErasedUpTo,
  recordErasureOfAll,
  reopenAll,
  getErasuresOf,
  mendStampsAhead,
  mendStampsBehind,
  dateReversePin,
  ...calls,
  ...transfer,
  ...metaDataOperations,
  ...wipes,
  ...usageOperations,
  ...holding,
  ...extracts,
  ...uncalled,
  ...uncalledErasures,
};
