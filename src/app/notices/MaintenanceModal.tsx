/*
 * Shows one of two views of the same maintenance data: a card while the maintenance is still
 * ahead, a full screen once it has arrived. `MaintenanceModal` picks by `mntType` and hands its
 * props on unchanged. Both views draw the hours and minutes through `TimeLeft`, and the card alone
 * adds how long the work will take. Either way the press of a button ends in the opener's
 * `closeCallback`.
 */
import { MovingGears } from "@/account/widgets/MovingGears";
import type { PropsOfModal } from "@/core/modals";
import { durationText, translateText } from "@/core/texts";
import type { MaintenanceData } from "@/services/server/maintenance";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { Logo } from "@/ui/kit/marks/Brand";
import { ModalCard } from "@/ui/shell/modals/ModalCard";
import styles from "./maintenance.module.css";

declare module "@/core/modals" {
  interface ModalProps {
    /** The opener closes it. */
    MaintenanceModal: { mntData: MaintenanceData; closeCallback(): void };
  }
}

/** It doesn't count down: the next check brings the time anew. */
function TimeLeft({ hours, minutes }: MaintenanceData) {
  return (
    <p className={styles.time}>
      <span>
        <b>{hours}</b>
        <small>{translateText("HOURS")}</small>
      </span>
      <span aria-hidden>:</span>
      <span>
        <b>{minutes}</b>
        <small>{translateText("MINUTES")}</small>
      </span>
    </p>
  );
}

/**
 * Builds the length from the parts above zero: 2 hours, 30 minutes and 0 seconds give the texts
 * for 2 hours and 30 minutes with a space between. If no part is above zero, the result is an
 * empty string.
 */
function lengthText(data: MaintenanceData): string {
  const parts = [
    [data.mntHowLongHours, "hour"],
    [data.mntHowLongMinutes, "minute"],
    [data.mntHowLongSeconds, "second"],
  ] as const;
  // `Number` lets counts that come as text be compared too. One that isn't a number becomes NaN,
  // fails the comparison and is left out.
  return parts
    .filter(([count]) => Number(count) > 0)
    .map(([count, unit]) => durationText(Number(count), unit))
    .join(" ");
}

function MaintenenceArrivingModal({ mntData, closeCallback }: PropsOfModal<"MaintenanceModal">) {
  return (
    <ModalCard
      title={translateText("SCHEDULED_MAINTENENCE_NOTICE")}
      message={translateText("TO_IMPROVE_OUR")}
      buttons={<AppButton onClick={closeCallback}>{translateText("CONFIRM")}</AppButton>}
    >
      <MovingGears size={84} className={styles.above} />
      <TimeLeft {...mntData} />
      <b>{translateText("SCHEDULE_MAINTENENCE_TIME_IS", lengthText(mntData))}</b>
      <p className="secondary">{translateText("WE_APPLOLOGISE")}</p>
    </ModalCard>
  );
}

function MaintenenceArrivedModal({ mntData, closeCallback }: PropsOfModal<"MaintenanceModal">) {
  return (
    <Screen>
      <ScrollArea className={styles.page}>
        <MovingGears />
        <h1>{translateText("SCHEDULE_MAINTENANCE")}</h1>
        <p className="secondary">{translateText("TO_IMPROVE_SERVICE")}</p>
        <TimeLeft {...mntData} />
      </ScrollArea>
      <button type="button" className={styles.foot} onClick={closeCallback}>
        {translateText("WE_APOLOGISE_FOR")}
        <Logo size={40} />
        <span className="secondary">{translateText("YARVO_TEAM")}</span>
      </button>
    </Screen>
  );
}

/** Announces the server's maintenance, or tells how long it still takes. */
export function MaintenanceModal(props: PropsOfModal<"MaintenanceModal">) {
  // Any type but "ARRIVED" gets the card that announces it, so a new type would land there too.
  return props.mntData.mntType === "ARRIVED" ? (
    <MaintenenceArrivedModal {...props} />
  ) : (
    <MaintenenceArrivingModal {...props} />
  );
}
