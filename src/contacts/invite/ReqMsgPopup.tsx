/*
 * Presents the person behind an invitation and reports what the user decides. One flag in the
 * props picks between a sheet with a single add button and a card with two buttons, and both draw
 * the same block for the person. Nothing is saved here: the decision leaves through the callbacks
 * in the props, and the sheet also sends a local event.
 */
import { EListners } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { FirstCharComponent } from "@/ui/kit/avatar/Avatar";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { classNames } from "@/ui/kit/classNames";
import { ModalCard } from "@/ui/shell/modals/ModalCard";
import { formatNumber } from "@/wire/numbers";
import styles from "./invite.module.css";

type PopupProps = PropsOfModal<"ReqMsgPopup">;

/**
 * The order of the spreads matters: the stored record overrides `otherUser`, and the name from the
 * invitation overrides both. With no stored record the spread adds nothing, and `otherUser` stands
 * as it came.
 */
function Person({
  userName,
  userNumber,
  otherUser,
  size,
}: PopupProps["params"] & { size: number }) {
  // The stored record has the colour that the lists show.
  const user = { ...otherUser, ...dbService.getFriendInPreferences(userNumber), userName };
  return (
    <div className={styles.person}>
      <FirstCharComponent user={user} size={size} />
      <p className={classNames(styles.name, "one-line")}>{userName}</p>
      <p className="quon secondary">{translateText("QUON_OF", formatNumber(userNumber))}</p>
    </div>
  );
}

function AddSheet({ params, onPress }: PopupProps) {
  // The answer goes out before the event. `addingContact` lets a listener tell this closing from
  // one where nobody is added.
  function add(): void {
    onPress({ status: "OK", data: { openChat: true } });
    emitLocalEvent(EListners.resumePreview, { isModalOpen: false, addingContact: true });
  }
  return (
    <div className={styles.sheet}>
      <h2 className={styles.label}>{translateText("YARVO_ACCOUNT")}</h2>
      <Person {...params} size={65} />
      <AppButton onClick={add}>{translateText("ADD_TO_CONTACTS")}</AppButton>
    </div>
  );
}

function AddedCard({ params, onPress, okCallback }: PopupProps) {
  // Shared by the close button and a press outside the card. The contact has been added by then,
  // so this turns down only the chat.
  const putOff = () => onPress({ status: "NOT_NOW" });
  return (
    <ModalCard
      title={translateText("FRIEND_ADDED")}
      onPressOutside={putOff}
      buttons={
        <>
          <AppButton variant="soft" onClick={putOff}>
            {translateText("CLOSE")}
          </AppButton>
          <AppButton onClick={() => okCallback?.()}>{translateText("OPEN_CHAT")}</AppButton>
        </>
      }
    >
      <Person {...params} size={106} />
    </ModalCard>
  );
}

/** The person behind an invitation: to be added after a scan, or just added by a link. */
export function ReqMsgPopup(props: PopupProps) {
  // Reads the required flag beside `params`, not the optional one of the same name inside it.
  return props.isFromQrScreen ? <AddSheet {...props} /> : <AddedCard {...props} />;
}
