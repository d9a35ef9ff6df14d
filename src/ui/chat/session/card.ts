/** A card travels to other people, so it holds what its bubble reads and nothing else. */
import { globalState } from "@/core/globalState";
import type { ContactCard, GroupLinkCard } from "@/wire/records/cards";
import type { ChatDetails } from "@/wire/records/conversation";
import type { FriendProfile } from "@/wire/records/friend";

/** Under the person's own name, never the one they were saved under. */
export function contactCardOf(contact: Partial<FriendProfile>): ContactCard {
  return { userNumber: contact.userNumber ?? "", userAlias: contact.userAlias ?? "" };
}

export function groupLinkCardOf(group: ChatDetails): GroupLinkCard {
  const { groupName, inviteLink, thumbLocalUrl, imageUrl } = group;
  return { groupName, inviteLink, thumbLocalUrl, imageUrl, isFromShareGroupLink: true };
}

export function leaveCardFor(chatId: string, card: ContactCard | GroupLinkCard): void {
  globalState.shareContactInfo = card;
  globalState.shareContactChatId = chatId;
}

export function dropWaitingCard(): void {
  globalState.shareContactInfo = null;
  globalState.shareContactChatId = "";
}

/** For a chat that has just opened. A card that was meant for another one is thrown away. */
export function takeWaitingCard(chatId: string): ContactCard | GroupLinkCard | null {
  const card = globalState.shareContactChatId === chatId ? globalState.shareContactInfo : null;
  dropWaitingCard();
  return card;
}
