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
