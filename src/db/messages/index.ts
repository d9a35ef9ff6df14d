import * as add from "./add";
import * as calls from "./delete/calls";
import * as chats from "./delete/chats";
import {
  dropFutureErasures,
  getErasuresOf,
  isErasedUpTo,
  recordErasureOfAll,
  reopenAll,
} from "./delete/erasures";
import { deleteNotedFiles } from "./delete/files";
import {
  dropOldMarkers,
  isMessageKnown,
  isMessageMarked,
  markMessageKnown,
  noteIfLatest,
} from "./delete/markers";
import { getLastExchange, getQueuedNotes, stampErasure } from "./delete/reach";
import * as selected from "./delete/selected";
import * as upTo from "./delete/upTo";
import * as delivery from "./delivery";
import * as extracts from "./extracts";
import * as holding from "./holding";
import { addKeyChangedMessageIfNeeded } from "./keyNotice";
import * as lastMessage from "./lastMessage";
import * as layout from "./layout";
import * as lookups from "./lookups";
import * as metaData from "./media/metaData";
import * as transfer from "./media/transfer";
import * as usage from "./media/usage";
import * as wipes from "./media/wipes";
import * as pages from "./pages";
import { editRepliedMessagesByCreated } from "./replies";
import * as search from "./search";
import * as timers from "./timers";
import * as update from "./update";

export const messageOperations = {
  ...add,
  addKeyChangedMessageIfNeeded,
  ...update,
  ...lookups,
  ...search,
  getMessageById: lookups.getConversationLastMessage,
  getMessagesByTimeRange: lookups.getMessagebyChatId,
  ...pages,
  ...lastMessage,
  ...layout,
  editRepliedMessagesByCreated,
  ...delivery,
  ...timers,
  ...selected,
  isMessageKnown,
  isMessageMarked,
  markMessageKnown,
  noteIfLatest,
  dropOldMarkers,
  ...chats,
  deleteNotedFiles,
  stampErasure,
  getQueuedNotes,
  getLastExchange,
  ...upTo,
  isErasedUpTo,
  recordErasureOfAll,
  reopenAll,
  getErasuresOf,
  dropFutureErasures,
  ...calls,
  ...transfer,
  ...metaData,
  ...wipes,
  ...usage,
  ...holding,
  ...extracts,
};
