/*
 * Bridges a sign-in and the chat list with a progress bar. On mount, the page starts the bar from
 * the steps already recorded in the shared sync state, then feeds it later ones from the event
 * channel. The bar's end and the skip button both go through the same exit, which reads the chats
 * of the active tab and resets navigation to the message screen with them.
 */
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { EListners } from "@/core/channels";
import { tolerate } from "@/core/debugLog";
import { subscribeTo } from "@/core/events";
import { globalState } from "@/core/globalState";
import type { HomeParams } from "@/core/navigation";
import { navigationEmit, Screens } from "@/core/navigation";
import { syncLoadingState } from "@/core/store";
import { translateText } from "@/core/texts";
import { getChatsForActiveTab } from "@/messaging/chats/tabs";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Logo, Wordmark } from "@/ui/kit/marks/Brand";
import { Engraving } from "@/ui/kit/marks/Engraving";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { InfoPage } from "../widgets/InfoPage";
import styles from "./SyncLoading.module.css";
import { startSyncProgress } from "./syncProgress";

declare module "@/core/navigation" {
  interface RouteParams {
    /** Handed on to the chat list. */
    syncLoading: HomeParams | undefined;
  }
}

/** Shown while the first chats and contacts of a sign-in arrive. It loads nothing itself. */
export function SyncLoading({ params }: ScreenProps<"syncLoading">) {
  const [percent, setPercent] = useState(0);
  const isLeaving = useRef(false);

  async function leave(): Promise<void> {
    if (isLeaving.current) return;
    // Set before the first await, so a tap on skip and the bar's end can't both navigate while the
    // chats are still being read.
    isLeaving.current = true;
    // The chat list reads its own when these are missing, and this page has no other way on.
    const reading = getChatsForActiveTab(globalState.activeTab);
    const chats = await tolerate("Reading the first chats", reading);
    navigationEmit({
      type: "reset",
      routeName: Screens.messages,
      params: { ...params, isFromLogin: true, chats },
    });
  }

  // Lets the effect below run once and still call the latest leave, with the params of the current
  // render.
  const onFinished = useEffectEvent(() => void leave());
  useEffect(() => {
    // Reading the finished steps and subscribing happen in one synchronous run, so no step can
    // slip in between and leave the bar waiting for it.
    const { contactsDone: contacts, conversationsDone: conversations } = syncLoadingState;
    const bar = startSyncProgress({
      done: { contacts, conversations },
      onProgress: setPercent,
      onFinished: () => onFinished(),
    });
    const unsubscribe = subscribeTo(EListners.syncLoadingStep, ({ type }) => bar.complete(type));
    return () => {
      unsubscribe();
      // Cancels the pending timer or frame; otherwise a bar still running could call leave after
      // the page has gone.
      bar.stop();
    };
  }, []);

  const header = (
    <SettingHeaderComponent hideBorder>
      <TextButton onClick={() => void leave()}>{translateText("SKIP")}</TextButton>
    </SettingHeaderComponent>
  );
  return (
    <InfoPage header={header} foot={<Wordmark />}>
      <Logo className={styles.logo} />
      <Engraving icon="SettingsIcon" />
      <h1>{translateText("DOWNLOADING_DATA")}</h1>
      <div
        role="progressbar"
        aria-label={translateText("DOWNLOADING_DATA")}
        aria-valuenow={Math.round(percent)}
        className={styles.track}
      >
        <i style={{ width: `${percent}%` }} />
      </div>
      <p aria-hidden className="quon">
        {Math.round(percent)}%
      </p>
    </InfoPage>
  );
}
