import { memo } from "react";
import { enumeration, type ValueOf } from "@/wire/enumeration";
import type { ConversationRecord } from "@/wire/records/conversation";
import { partnerOf } from "../partner";
import { MessageComponent } from "./MessageComponent";
import { RequestComponent } from "./RequestComponent";
import { usePartner } from "./useRowState";

export const EChatComponentType = enumeration("messages", "Favourites", "requests");
export type EChatComponentType = ValueOf<typeof EChatComponentType>;

interface ChatComponentProps {
  chat: ConversationRecord;
  type?: EChatComponentType;
  isFromMessageHome?: boolean;
  /** An action of the row may have changed what its list holds. */
  callback?: () => void;
}

function RequestOfChat({ chat: { chatId }, callback }: ChatComponentProps) {
  const user = usePartner(chatId) ?? { userNumber: partnerOf(chatId) ?? "" };
  return <RequestComponent chatId={chatId} user={user} callback={callback} />;
}

/** The row that a list of this kind draws for a conversation. */
export const ChatComponent = memo(({ type, ...row }: ChatComponentProps) =>
  type === EChatComponentType.requests && !row.chat.isGroup ? (
    <RequestOfChat {...row} />
  ) : (
    <MessageComponent {...row} />
  ),
);
