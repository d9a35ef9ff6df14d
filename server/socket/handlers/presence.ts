/*
 * Lets an account follow whether another is online, and passes on passing signs such as typing.
 * Who watches whom is kept in the hub's connections; signs go out through its post, once the
 * checks on pace and reach have let them by.
 */
import { z } from "zod";
import { EScoketEvents } from "@/wire/enums";
import * as field from "../../http/fields";
import { announceHiding, isHiding, presenceOf } from "../connecting/presence";
import type { Hub } from "../hub";
import type { Connection } from "../line/connections";
import type { Router } from "../line/router";
import { reach } from "../post/gate";
import { mayFollow } from "../post/pace";

const TYPING = ["typing", "stopTyping"];

export function presenceHandlers(router: Router, hub: Hub): void {
  const { store, connections, lookups, post } = hub;

  /** Whether the watcher may be told is decided at each coming and going. */
  function watch(caller: Connection, number: string): void {
    connections.watch(caller, lookups.person(caller, number).number);
  }

  router.on(
    EScoketEvents.JOINFRIENDSROOM,
    z.object({ friendNumber: field.userNumber }),
    ({ friendNumber }, caller) => watch(caller, friendNumber),
  );

  // Watching begins before the state is read, so the caller is already registered for later
  // changes when the answer comes.
  router.on("checkUserStatus", z.object({ userId: field.userNumber }), ({ userId }, caller) => {
    watch(caller, userId);
    return presenceOf(hub, caller, userId);
  });

  // Changed over HTTP: what the event says may have waited for days.
  router.on("onHideLastSeen", z.unknown(), (_, caller) => announceHiding(hub, caller));

  // All three share one path, but only the typing pair is held back for an account that hides.
  for (const event of [...TYPING, EScoketEvents.CHAT_RECREATE_CONFIG]) {
    router.on(event, z.object({ to: field.userNumber }), ({ to }, caller) => {
      // Whoever types is online.
      if (TYPING.includes(event) && isHiding(hub, caller.account)) return;
      if (!mayFollow(hub, caller, to, {})) return;
      const partner = reach(store, caller, to, "remark");
      // The partner learns only the event's name and the sender's account.
      if (partner) post.tell(partner, event, { from: caller.account });
    });
  }
}
