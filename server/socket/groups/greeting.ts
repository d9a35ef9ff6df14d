/** What a device is told of its groups when it connects. */
import { EGroupEvents } from "@/wire/enums";
import type { Hub } from "../hub";
import type { Backlog } from "../line/chatByChat";
import type { Connection } from "../line/connections";
import { keyFor, viewOf, waitingRecords } from "./groupPost";
import { isInside, keepsGroup, type Seat, seatIn } from "./rights";

/** A group stays in the list of somebody who had to go, but not of somebody who has deleted it, or only asked in vain. */
export const isListedFor = ({ own }: Seat) =>
  own !== null && (keepsGroup(own) || own.request === "pending");

/** A group's entry in the account's list, or none. */
export function groupFor(hub: Hub, { account, isFreshSignIn }: Connection, id: string): object[] {
  const seat = seatIn(hub, id, account);
  if (!seat || !isListedFor(seat)) return [];
  const keys = isFreshSignIn && isInside(seat.own) ? keyFor(hub, seat.group, account) : {};
  return [{ ...viewOf(hub, seat.group, account), ...keys }];
}

/** The app waits for this event, even if nothing has come. */
export function groupPostsFor(hub: Hub, connection: Connection, upTo: number): Backlog {
  const { store, post } = hub;
  return {
    upTo,
    read: (after) => store.groupPosts.placesOf(connection, after, upTo),
    isAnswered: () => true,
    *send(ids, hasMore) {
      const posts = store.groupPosts.waitingAmong(connection, ids);
      const data = yield* waitingRecords(hub, posts, connection.account);
      if (hasMore && data.length === 0) return false;
      post.send(connection, EGroupEvents.GET_ALL_GROUP_MESSAGES, { status: "ok", data, hasMore });
      return true;
    },
  };
}
