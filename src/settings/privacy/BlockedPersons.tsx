/*
 * Shows the blocked numbers, starting from the list handed over with the route and asking for it
 * anew whenever a chat's partner part changes. Unblocking takes a row out at once without waiting
 * for that reload. Both paths share one reply guard, so a list requested before the unblocking
 * can't put the person back.
 */
import { useEffect, useState } from "react";
import { BlockedContact, type BlockedEntry } from "@/contacts/tab/BlockedContact";
import { createReplyGuard } from "@/core/async/lateReplies";
import { onAnyChatChange } from "@/core/chats/chatChanges";
import { translateText } from "@/core/texts";
import { EmptyState } from "@/ui/kit/frame/EmptyState";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { SettingPage } from "../page/SettingPage";
import { askForBlocked } from "../tab/actions";

declare module "@/core/navigation" {
  interface RouteParams {
    blockedPersons: { blockedContacts: readonly BlockedEntry[] } | undefined;
  }
}

export function BlockedPersons({ params }: ScreenProps<"blockedPersons">) {
  const [blocked, setBlocked] = useState(params?.blockedContacts ?? []);
  // The factory itself is passed, so React keeps one guard across renders and `forget` can cancel
  // what `reload` began.
  const [guard] = useState(createReplyGuard);
  function forget(lifted: string): void {
    // The list is asked for anew as soon as the change is announced.
    guard.cancel();
    setBlocked((people) => people.filter(({ userNumber }) => userNumber !== lifted));
  }

  // Follows a block that is set or lifted on another device.
  useEffect(() => {
    async function reload(): Promise<void> {
      const isWanted = guard.begin();
      const reply = await askForBlocked();
      // A failed or outdated reply leaves the shown list as it is.
      if (isWanted() && reply.status === "ok") setBlocked(reply.data);
    }
    return onAnyChatChange(reload, { parts: ["partner"] });
  }, [guard]);

  return (
    <SettingPage title="BLOCKED_NUMBERS">
      {blocked.length === 0 && (
        <EmptyState icon="BlockedQuon" text={translateText("NO_BLOCKED_NUMBERS")} />
      )}
      {blocked.map((user) => (
        <BlockedContact
          key={user.userNumber}
          user={user}
          onUnblocked={() => forget(user.userNumber)}
        />
      ))}
    </SettingPage>
  );
}
