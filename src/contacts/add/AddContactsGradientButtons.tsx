/*
 * Offers up to three ways of adding a contact, side by side: sharing a link, typing a number and
 * showing the own QR code. Each one is there unless its hide flag is set, so with no props all
 * three appear at full width.
 */
import { createShareUrl } from "@/services/links/sharing";
import { classNames } from "@/ui/kit/classNames";
import styles from "./add.module.css";
import { GradientBox } from "./GradientBox";
import { openAddByNumber, openOwnQrCode } from "./ways";

interface AddContactsProps {
  /** Only as wide as its buttons. */
  disableFullScreen?: boolean;
  hideLinkOption?: boolean;
  hideManualOption?: boolean;
  hideQrOption?: boolean;
  /**
   * Hides the caption of the link tile alone; the tile itself stays.
   */
  hideInviteLinkText?: boolean;
}

export function AddContactsGradientButtons(props: AddContactsProps) {
  return (
    <div className={classNames(styles.ways, !props.disableFullScreen && styles.wide)}>
      {!props.hideLinkOption && (
        <GradientBox
          icon="Link"
          text="SEND_LINK"
          tint="link"
          onPress={createShareUrl}
          hideText={props.hideInviteLinkText}
        />
      )}
      {!props.hideManualOption && (
        <GradientBox icon="plus" text="ADD_QUON_MANUALLY" tint="manual" onPress={openAddByNumber} />
      )}
      {!props.hideQrOption && (
        <GradientBox icon="QRcode" text="ADD_WITH_QR" tint="code" onPress={openOwnQrCode} />
      )}
    </div>
  );
}
