import type { ReactNode } from "react";
import type { MessageRecord } from "@/wire/records/message";
import { channel } from "../events";

/** What it takes to draw a bubble a second time, above its menu or in a sheet. */
export interface BubblePreview {
  innerView?: () => ReactNode;
  userNames?: string[];
  contentWithoutNames?: string[];
}

export interface LongPressedBubble extends BubblePreview {
  dimensions?: { x: number; y: number; width: number; height: number };
  /** The bubble in the list, which is hidden while its copy is lifted. */
  anchor?: HTMLElement;
  /** The press was on the quote inside the bubble. */
  isRepliedMsgPreview?: boolean;
  repliedMsgData?: unknown;
}

export type CopyTextToolTipEvent =
  | { isShow: false }
  | (LongPressedBubble & {
      isShow: true;
      message: MessageRecord;
      /** Despite its name: the message is too old to be edited. */
      pastTenMins: boolean;
      onSelect(): void;
      onErase(): void;
    });

export interface ReplyState {
  /** True starts a reply, false ends it. */
  state: boolean;
  replyingTo: Partial<MessageRecord>;
  extraData?: { userNames: string[]; contentWithoutNames: string[] };
  /** Sent at once as a reply, for a partner whose app knows no reactions. */
  reaction?: string;
}

export const messageMenuChannels = {
  copyTextMessageToolTip: channel<CopyTextToolTipEvent>("copyTextMessageToolTip"),
  replyingStateListener: channel<ReplyState>("replyingStateListener"),
};
