export const SOCKET_PATH = "/bridge";

/**
 * Said among the held entries by a phone that asks for the chats which `INIT` only names. An earlier release doesn't say
 * it, and is sent all of them whole.
 */
export const NAMES_WILL_DO = "names";

/** The handshake record. To the server all of it is a claim until the token bears it out. */
export interface SocketAuth {
  token: string;
  userNumber: string;
  isNewUserLoggedIn: boolean;
  deviceModel: string;
  deviceChannel: "android";
  deviceUdid: string;
  requireFriends: false;
  language: string;
  getAllMessages: true;
  /** When the media-storage credentials that the phone holds run out. */
  sessionTokenExpiry: string | null;
  deliveryReportsCache: true;
  isSecure: true;
  isNewToken?: boolean;
  getAllMessagesV3: true;
  isDataEncrypted: true;
  isPrimary: true;
  appVersion: string;
  /**
   * Digests, joined by commas, of what the phone still holds of the last `INIT`. The server doesn't
   * send those entries again. `NAMES_WILL_DO` comes first.
   */
  heldEntries: string;
  /** What `INIT` called the configuration that the app still has. The server doesn't send that again. */
  heldConfiguration: string;
}
