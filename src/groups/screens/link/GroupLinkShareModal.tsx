/*
 * Lists the ways to pass on a group's invite link in a sheet. A tap closes the sheet first and
 * then runs the way's `go` with the group from the latest render, inside `attempt`. A new way
 * needs only an entry in `WAYS`, provided that its `go` returns a promise.
 */
import { emitModalData, type PropsOfModal } from "@/core/modals";
import { type TextKey, translateText } from "@/core/texts";
import { createShareUrlForGroup } from "@/services/links/sharing";
import { attempt } from "@/ui/kit/attempt";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import type { IconName } from "@/ui/kit/icons/Icon";
import { GroupOptionItem, OptionGroup } from "@/ui/kit/rows/GroupOptionItem";
import type { ChatDetails } from "@/wire/records/conversation";
import { openGroupScreen } from "../openers";
import { useGroupRow } from "../useGroupRow";
import { copyLink } from "./GroupLink";
import styles from "./link.module.css";

declare module "@/core/modals" {
  // Merged into the interface of `@/core/modals`, so that `emitModalData` and `PropsOfModal` know
  // this name and its props.
  interface ModalProps {
    groupLinkShareModal: { groupId: string; callBack?(): void };
  }
}

const close = () => emitModalData("groupLinkShareModal", false);

async function sendInYarvo(contactInfo: ChatDetails): Promise<void> {
  emitModalData("ShareContactModal", true, {
    shareThisContact: true,
    shareLink: true,
    contactInfo,
    callback: () => emitModalData("ShareContactModal", false),
  });
}

interface Way {
  text: TextKey;
  icon: IconName;
  go(group: ChatDetails): Promise<void>;
}

/**
 * `text` is also the React key and part of the name given to `attempt`, so no two entries should
 * share it.
 */
const WAYS: readonly Way[] = [
  { text: "SHARE_VIA_YARVO", icon: "Message", go: sendInYarvo },
  { text: "COPY_LINK", icon: "Copy-01", go: ({ inviteLink }) => copyLink(inviteLink) },
  {
    text: "GROUP_QR_CODE",
    icon: "QRcode",
    // `openGroupScreen` returns nothing, so `async` supplies the promise that `Way` asks for.
    go: async ({ chatId }) => openGroupScreen("GroupQrCode", chatId),
  },
  { text: "SHARE", icon: "Share", go: ({ chatId }) => createShareUrlForGroup(chatId) },
];

export function GroupLinkShareModal({ groupId }: PropsOfModal<"groupLinkShareModal">) {
  const group = useGroupRow(groupId);
  if (!group) return null;
  return (
    <div className={styles.sheet}>
      <p>{translateText("ANYONE_WITH_THIS_LINK_CAN_VIEW")}</p>
      <OptionGroup className={styles.options}>
        {WAYS.map(({ text, icon, go }) => (
          <GroupOptionItem
            key={text}
            buttonText={translateText(text)}
            iconName={icon}
            onClick={() => {
              // `go` still has its group after the sheet is gone, because the handler holds it.
              close();
              void attempt(`Sharing a group's link: ${text}`, () => go(group));
            }}
          />
        ))}
      </OptionGroup>
      <AppButton variant="soft" onClick={close}>
        {translateText("CANCEL")}
      </AppButton>
    </div>
  );
}
