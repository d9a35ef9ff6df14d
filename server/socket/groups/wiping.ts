/** What becomes of an account's groups when it wipes its chats, or is closed. */
import { EGroupTypes } from "@/wire/enums";
import { OWN_MESSAGES } from "@/wire/socket/groups";
import type { GroupMember } from "../../store/groups";
import { MINUTE } from "../../time";
import type { Sender } from "../gate";
import type { Hub } from "../hub";
import { type Draft, writtenOf } from "../messages";
import { eraseForEveryone } from "./erasing";
import { recordAbout } from "./groupPost";
import { forget, part } from "./members";
import { hasJoined, seatIn } from "./rights";

const TRY_AGAIN_AFTER = MINUTE;

/** What he wrote goes from every member's phone, as it does from his friends'. */
function eraseWritten(hub: Hub, from: Sender, isConcerned: (member: GroupMember) => boolean): void {
  const { account } = from;
  for (const id of hub.store.groups.idsOf(account)) {
    const seat = seatIn(hub, id, account);
    if (!seat?.own || !isConcerned(seat.own)) continue;
    const message = recordAbout(hub, account, OWN_MESSAGES);
    eraseForEveryone(hub, from, seat, { messageId: OWN_MESSAGES, message });
  }
}

/** Out of every group in which he was by then; one that he joined or was asked into later is none of it. */
function leaveGroups(hub: Hub, from: Sender, upTo: number): void {
  const { account } = from;
  for (const id of hub.store.groups.idsOf(account)) {
    const seat = seatIn(hub, id, account);
    if (!seat?.own || seat.own.standing === "deleted") continue;
    if (Math.max(seat.own.joinedAt, seat.own.invitedAt) > upTo) continue;
    if (hasJoined(seat.own)) {
      const record = recordAbout(hub, account, EGroupTypes.REMOVE_USER);
      part(hub, from, seat.group, seat.own, { record, hasDeleted: true });
    } else {
      forget(hub, from, seat.group, account);
    }
  }
}

/**
 * Whoever has closed his account is in no group, and nothing of his is in those that he left before.
 * A start sees to those whose closing was cut short.
 */
export function leaveOnClosing(hub: Hub, accounts = hub.store.groups.closedMembers()): void {
  for (const account of accounts) {
    const from = { account, udid: "", address: "" };
    hub.turns.take({
      work() {
        eraseWritten(hub, from, ({ joinedAt }) => joinedAt > 0);
        leaveGroups(hub, from, Date.now());
      },
      onFailure(error) {
        hub.settings.reportFault("Leaving a closed account's groups", error);
        setTimeout(() => leaveOnClosing(hub, [account]), TRY_AGAIN_AFTER).unref();
      },
    });
  }
}

/** The reversed PIN. */
export function leaveEverything(hub: Hub, from: Sender, message: Draft): void {
  const upTo = writtenOf(message);
  eraseWritten(hub, from, (member) => hasJoined(member) && member.joinedAt <= upTo);
  // The calling phone is told as well: it may have had the list of its groups before this came.
  leaveGroups(hub, { ...from, udid: "" }, upTo);
}
