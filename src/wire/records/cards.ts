import { textFrom } from "../fields";
import { recordFrom } from "../json";
import { trimName } from "../trim";

/** The content of a `shareContact` message. */
export interface ContactCard {
  userNumber: string;
  userAlias: string;
}

/** The content of a `groupLink` message. */
export interface GroupLinkCard {
  groupName: string;
  inviteLink: string;
  thumbLocalUrl: string;
  imageUrl: string;
  isFromShareGroupLink: true;
}

/** The server takes no longer one. An endless line would hold up whoever sees it for seconds. */
const LONGEST_NAME = 100;

export const nameOnCard = (name: unknown): string =>
  typeof name === "string" ? trimName(name.slice(0, LONGEST_NAME)) : "";

/** Reads one from whatever a peer sent; what is missing is empty. */
export function groupCardFrom(content: unknown): GroupLinkCard {
  const { groupName, inviteLink, thumbLocalUrl, imageUrl } = recordFrom(content);
  return {
    groupName: nameOnCard(groupName),
    inviteLink: textFrom(inviteLink),
    thumbLocalUrl: textFrom(thumbLocalUrl),
    imageUrl: textFrom(imageUrl),
    isFromShareGroupLink: true,
  };
}
