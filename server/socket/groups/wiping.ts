/** What becomes of an account's groups when it wipes its chats, or is closed. */
import { EGroupTypes } from "@/wire/enums";
import { OWN_MESSAGES } from "@/wire/socket/groups";
import type { Sender } from "../gate";
import type { Hub } from "../hub";
import { type Draft, writtenOf } from "../messages";
import { eraseForEveryone } from "./erasing";
import { serversCreated } from "./groupPost";
import { part, sendAway } from "./members";
import { hasJoined, seatIn } from "./rights";

function recordBy(hub: Hub, user: string) {
  const created = serversCreated(hub);
  return { created, time: created, user, content: user };
}

/** Out of every group in which he is by now; one that he joined later is none of it. */
export function leaveGroups(hub: Hub, from: Sender, upTo = Date.now()): void {
  const { account } = from;
  for (const id of hub.store.groups.idsOf(account)) {
    const seat = seatIn(hub, id, account);
    if (!seat?.own || seat.own.joinedAt > upTo || seat.own.standing === "deleted") continue;
    if (hasJoined(seat.own)) {
      const record = { ...recordBy(hub, account), type: EGroupTypes.REMOVE_USER };
      part(hub, from, seat.group, seat.own, { record, hasDeleted: true });
    } else {
      sendAway(hub, seat.group, account, "deleted");
    }
  }
}

/** Whoever has closed his account is in no group, also if the server stopped in between. */
export function leaveOnClosing(hub: Hub): void {
  for (const account of hub.store.groups.closedMembers()) {
    hub.turns.take({
      work: () => leaveGroups(hub, { account, udid: "", address: "" }),
      onFailure: (error) => hub.settings.reportFault("Leaving a closed account's groups", error),
    });
  }
}

/** The reversed PIN: what he wrote goes with him, as it does in his chats with friends. */
export function leaveEverything(hub: Hub, from: Sender, message: Draft): void {
  const { account } = from;
  const upTo = writtenOf(message);
  for (const id of hub.store.groups.idsOf(account)) {
    const seat = seatIn(hub, id, account);
    if (!seat || !hasJoined(seat.own) || (seat.own?.joinedAt ?? 0) > upTo) continue;
    const record = { ...recordBy(hub, account), type: OWN_MESSAGES };
    eraseForEveryone(hub, from, seat, { messageId: OWN_MESSAGES, message: record });
  }
  leaveGroups(hub, from, upTo);
}
