/*
 * Provides two modal sheets that offer the same three kinds of way to add a contact: a link, a QR
 * code and typing a number. Both are drawn by one component and differ in their list of ways. A
 * tap closes the sheet through the modal's callback and then starts the way.
 */
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { createShareUrl } from "@/services/links/sharing";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { classNames } from "@/ui/kit/classNames";
import styles from "./add.module.css";
import { GradientBox, type Way } from "./GradientBox";
import { openAddByNumber, openOwnQrCode, openQrCamera } from "./ways";

/**
 * Adds both modals to the app's shared list of modal props, from which PropsOfModal takes the type
 * of each component's props below.
 */
declare module "@/core/modals" {
  interface ModalProps {
    AddFriendOptions: { callBack(): void };
    AddFriendModal: { callBack(): void };
  }
}

/**
 * Here the code tile opens the person's own QR code, for the other one to scan.
 */
const WITH_OWN_CODE: Way[] = [
  { icon: "OnBoardingLink", text: "INVITE_BY_LINK", tint: "link", onPress: createShareUrl },
  { icon: "OnBoardingScans", text: "SCAN_QR", tint: "code", onPress: openOwnQrCode },
  { icon: "OnBoardingPlus", text: "ENTER_YARVO_NUMBER", tint: "manual", onPress: openAddByNumber },
];

/**
 * Here the code tile opens the camera, to scan the other one's code.
 */
const WITH_CAMERA: Way[] = [
  { icon: "Link", text: "SEND_INVITE_LINK", tint: "link", onPress: createShareUrl },
  { icon: "QRscanner", text: "ADD_CONTACT_BY_QR_SCAN", tint: "code", onPress: openQrCamera },
  { icon: "plus", text: "ADD_TO_CONTACT", tint: "manual", onPress: openAddByNumber },
];

/**
 * The text of each way serves as its key, so no two in a list may share one.
 */
function WaysSheet({ ways, close }: { ways: Way[]; close(): void }) {
  return (
    <div className={styles.sheet}>
      <div>
        <h2 className={styles.title}>{translateText("ADD_CONTACTS")}</h2>
        <p className="secondary">{translateText("HOW_WOULD_YOU_LIKE_TO_CONNECT")}</p>
      </div>
      <div className={classNames(styles.ways, styles.wide)}>
        {ways.map((way) => (
          <GradientBox
            key={way.text}
            {...way}
            onPress={() => {
              // The sheet is told to close first, so that whatever the way opens comes after it.
              close();
              way.onPress();
            }}
          />
        ))}
      </div>
      <AppButton variant="soft" onClick={() => close()}>
        {translateText("CLOSE")}
      </AppButton>
    </div>
  );
}

export function AddFriendOptions({ callBack }: PropsOfModal<"AddFriendOptions">) {
  return <WaysSheet ways={WITH_OWN_CODE} close={callBack} />;
}

export function AddFriendModal({ callBack }: PropsOfModal<"AddFriendModal">) {
  return <WaysSheet ways={WITH_CAMERA} close={callBack} />;
}
