import { useState } from "react";
import { BlockedContact, type BlockedEntry } from "@/contacts/tab/BlockedContact";
import { translateText } from "@/core/texts";
import { EmptyState } from "@/ui/kit/frame/EmptyState";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { SettingPage } from "../page/SettingPage";

declare module "@/core/navigation" {
  interface RouteParams {
    blockedPersons: { blockedContacts: readonly BlockedEntry[] } | undefined;
  }
}

export function BlockedPersons({ params }: ScreenProps<"blockedPersons">) {
  const [lifted, setLifted] = useState<readonly string[]>([]);
  const blocked = (params?.blockedContacts ?? []).filter(
    ({ userNumber }) => !lifted.includes(userNumber),
  );
  return (
    <SettingPage title="BLOCKED_NUMBERS">
      {blocked.length === 0 && (
        <EmptyState icon="BlockedQuon" text={translateText("NO_BLOCKED_NUMBERS")} />
      )}
      {blocked.map((user) => (
        <BlockedContact
          key={user.userNumber}
          user={user}
          onUnblocked={() => setLifted((numbers) => [...numbers, user.userNumber])}
        />
      ))}
    </SettingPage>
  );
}
