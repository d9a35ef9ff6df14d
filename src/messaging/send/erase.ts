/** Erases messages of a pair. Each function gives the rows as they were, so that their files can be deleted. */
import { dbService } from "@/db";
import type { MessageRecord } from "@/wire/records/message";
import { partnerOf } from "../outbox/pairSealer";
import { commitAndTellChat } from "../outbox/queue";
import type { Route } from "../outbox/sealer";
import { emitDeleteForMeMessageArray, emitMessageDeleteMessageArray } from "./notices";

type Erased = Promise<MessageRecord[]>;

/** Leaves a marker on both phones, whoever wrote the messages. */
export function eraseForEveryone(route: Route, ids: readonly string[]): Erased {
  const { account, chatId } = route;
  const reach = { deleter: account, account };
  return commitAndTellChat(route, {
    change: () => dbService.getAnddeleteMessagesByArrayIdsForEveryOne(chatId, ids, reach),
    tell: () => emitMessageDeleteMessageArray(partnerOf(route), ids),
  });
}

/** Only the account's other devices are told: the partner may have yet to see a message that disappears. */
export function eraseForMe(route: Route, ids: readonly string[], author?: string): Erased {
  const { account, chatId } = route;
  return commitAndTellChat(route, {
    change: () => dbService.getAnddeleteMessagesByArrayIds(chatId, ids, account, author),
    tell: () => emitDeleteForMeMessageArray(account, ids, chatId),
  });
}

/** For own messages that never arrived. In a group, somebody else's may have the same id. */
export function discard(route: Route, ids: readonly string[]): Erased {
  return eraseForMe(route, ids, route.account);
}
