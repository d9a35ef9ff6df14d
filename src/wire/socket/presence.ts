/**
 * Builds the names of presence events, one for each user number, and recognises them by the same
 * three beginnings. A new kind must join the pattern too.
 */
const PRESENCE_EVENT = /^(?:user_online|user_offline|hideOnlineStatusChanged)_/;

export const userOnlineEvent = (userNumber: string) => `user_online_${userNumber}`;
/** Carries `{id, lastSeen}`. */
export const userOfflineEvent = (userNumber: string) => `user_offline_${userNumber}`;
export const hideOnlineStatusEvent = (userNumber: string) =>
  `hideOnlineStatusChanged_${userNumber}`;

/** These travel without the transport envelope. */
export function isPresenceEvent(eventName: string): boolean {
  return PRESENCE_EVENT.test(eventName);
}
