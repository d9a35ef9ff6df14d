import { useState } from "react";
import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { PaginationComponent } from "@/ui/home/tours/PaginationComponent";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Pager } from "@/ui/kit/frame/Pager";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Engraving } from "@/ui/kit/marks/Engraving";
import styles from "./help.module.css";

/** What waits for the first run to be over still sees it for so long. */
const FIRST_RUN_ENDS_AFTER_MS = 5000;

const PAGES = [
  { title: "NEW_THEME", text: "NEW_THEME_TEXT", icon: "ChangeThemeCircle" },
  { title: "MESSAGE_STATUS", text: "MESSAGE_STATUS_TEXT", icon: "Message" },
  { title: "CALLING_INTERFACE", text: "CALLING_INTERFACE_TEXT", icon: "CallingIcon" },
  { title: "CHAT_PRIVACY", text: "CHAT_PRIVACY_WHATS_NEW", icon: "ChatPrivacy" },
] as const;

function leave(): void {
  if (!globalState.isFromStart) {
    navigationEmit({ type: "goback" });
    return;
  }
  setTimeout(() => {
    globalState.isFromStart = false;
  }, FIRST_RUN_ENDS_AFTER_MS);
  navigationEmit({ type: "reset", routeName: Screens.messages });
}

export function NewFeatures() {
  const [page, setPage] = useState(0);
  return (
    <Screen>
      <SettingHeaderComponent title={translateText("WHATS_NEW")} onBack={leave}>
        <TextButton onClick={leave}>{translateText("SKIP")}</TextButton>
      </SettingHeaderComponent>
      <Pager page={page} onPageChange={setPage} className={styles.pages}>
        {PAGES.map(({ title, text, icon }) => (
          <figure key={title} className={styles.novelty}>
            <Engraving icon={icon} size={200} />
            <figcaption>
              <h2>{translateText(title)}</h2>
              <p>{translateText(text)}</p>
            </figcaption>
          </figure>
        ))}
      </Pager>
      <div className={styles.dots}>
        <PaginationComponent
          staticPagination
          index={page}
          total={PAGES.length}
          scrollTo={setPage}
        />
      </div>
    </Screen>
  );
}
