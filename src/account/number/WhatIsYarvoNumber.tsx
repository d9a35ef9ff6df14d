/*
 * Explains the number on a page of its own, and adds an invitation at the foot for a person whose
 * record holds one. The back button closes nothing itself but calls `callback`, and the opener
 * does the rest.
 */
import { useState } from "react";
import { useOwnRecord } from "@/core/corvel";
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { createShareUrl } from "@/services/links/sharing";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Engraving } from "@/ui/kit/marks/Engraving";
import { InfoPage } from "../widgets/InfoPage";
import styles from "./numbers.module.css";

declare module "@/core/modals" {
  interface ModalProps {
    /**
     * The key and the name `callback` are both passed as strings to `askModal` by
     * `RegisteredQuon`, so a renaming has to be made there too.
     */
    WhatIsYarvoNumber: { callback(): void };
  }
}

/** Explains what a Quon is. Whoever has one can invite friends. */
export function WhatIsYarvoNumber({ callback }: PropsOfModal<"WhatIsYarvoNumber">) {
  // An empty or missing number leaves the foot without content.
  const { userNumber } = useOwnRecord();
  const [isSharing, setSharing] = useState(false);

  async function invite(): Promise<void> {
    // Keeps the button's loader up while `createShareUrl` is pending.
    setSharing(true);
    await createShareUrl();
    setSharing(false);
  }

  return (
    <InfoPage
      header={<SettingHeaderComponent hideBorder onBack={() => callback()} />}
      foot={
        userNumber && (
          <div className={styles.invite}>
            <AppButton showLoader={isSharing} onClick={() => void invite()}>
              {translateText("INVITE_FRIENDS_NOW")}
            </AppButton>
            <small>{translateText("TO_START_COMMUNICATING_PRIVATELY")}</small>
          </div>
        )
      }
    >
      <Engraving icon="Network" size={180} />
      <h1>{translateText("WELCOME_TO_YOUR")}</h1>
      <p>{translateText("END_TO_END_ENCRYPTED_TEXTING")}</p>
    </InfoPage>
  );
}
