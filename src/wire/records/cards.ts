import { textFrom } from "../fields";
import { recordFrom } from "../json";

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

/** Reads one from whatever a peer sent; what is missing is empty. */
export function groupCardFrom(content: unknown): GroupLinkCard {
  const { groupName, inviteLink, thumbLocalUrl, imageUrl } = recordFrom(content);
  return {
    groupName: textFrom(groupName),
    inviteLink: textFrom(inviteLink),
    thumbLocalUrl: textFrom(thumbLocalUrl),
    imageUrl: textFrom(imageUrl),
    isFromShareGroupLink: true,
  };
}
