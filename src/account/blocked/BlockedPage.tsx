/*
 * Tells a person that they are blocked and offers a mail link to support, with their number in the
 * subject when the route brought one. Both routes take the same optional parameter, so one
 * component serves them.
 */
import { useEffect } from "react";
import { translateText } from "@/core/texts";
import { hideYarvoSplash } from "@/services/device/surface";
import { supportAddress } from "@/services/links/addresses";
import { Logo, Wordmark } from "@/ui/kit/marks/Brand";
import { Engraving } from "@/ui/kit/marks/Engraving";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { InfoPage } from "../widgets/InfoPage";
import styles from "./BlockedPage.module.css";

declare module "@/core/navigation" {
  interface RouteParams {
    accessDenied: { userNumber?: string } | undefined;
    deviceBlocked: { userNumber?: string } | undefined;
  }
}

/** The same dead end for a blocked account and for a blocked device. */
export function BlockedPage({ params }: ScreenProps<"accessDenied" | "deviceBlocked">) {
  useEffect(hideYarvoSplash, []);
  const support = supportAddress();
  // Encoding keeps spaces and characters such as `&` from breaking the link's query: the number
  // 123 gives `Quon%20Blocked%20123`. Without a number the subject just ends after the words.
  const subject = encodeURIComponent(`Quon Blocked ${params?.userNumber ?? ""}`);
  return (
    <InfoPage header={<Logo className={styles.logo} />} foot={<Wordmark />}>
      <Engraving icon="Block-01" className={styles.sign} />
      <h1>{translateText("DEVICE_BLOCKED_1")}</h1>
      <p>{translateText("DEVICE_BLOCKED_2")}</p>
      <a href={`mailto:${support}?subject=${subject}`} className={styles.address}>
        {support}
      </a>
    </InfoPage>
  );
}
