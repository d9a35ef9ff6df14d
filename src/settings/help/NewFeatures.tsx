/*
 * Presents new features as pages to leaf through, with dots below. One page number connects the
 * two: the pager and the dots both show it, and either can change it. The back button and Skip
 * both end in leaveGuide, whichever page is open.
 */
import { useState } from "react";
import { translateText } from "@/core/texts";
import { PaginationComponent } from "@/ui/home/tours/PaginationComponent";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Pager } from "@/ui/kit/frame/Pager";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import styles from "./help.module.css";
import { leaveGuide } from "./leaveGuide";
import { PictorialSlide } from "./PictorialSlide";

/**
 * The order here is the order of the pages, and the dots take their total from the length, so a
 * further entry needs no change below. Headings must differ, as they identify the slides to React.
 */
const PAGES = [
  { heading: "NEW_THEME", text: "NEW_THEME_TEXT", image: "theme" },
  { heading: "MESSAGE_STATUS", text: "MESSAGE_STATUS_TEXT", image: "status" },
  { heading: "CALLING_INTERFACE", text: "CALLING_INTERFACE_TEXT", image: "calls" },
  { heading: "CHAT_PRIVACY", text: "CHAT_PRIVACY_WHATS_NEW", image: "access" },
] as const;

export function NewFeatures() {
  // Counts from 0, so the four pages are 0 to 3.
  const [page, setPage] = useState(0);
  return (
    <Screen>
      <SettingHeaderComponent title={translateText("WHATS_NEW")} onBack={leaveGuide}>
        <TextButton onClick={leaveGuide}>{translateText("SKIP")}</TextButton>
      </SettingHeaderComponent>
      <Pager page={page} onPageChange={setPage} className={styles.pages}>
        {PAGES.map(({ heading, text, image }) => (
          <PictorialSlide
            key={heading}
            newFeatures
            image={image}
            heading={translateText(heading)}
            text={translateText(text)}
          />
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
