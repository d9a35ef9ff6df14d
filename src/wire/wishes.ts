/**
 * What somebody wants to be told of, by his settings. The server asks before it sends a push, and the phone before it tells of
 * something by itself, connected and out of view: so whatever silences the one silences the other.
 */
import { isOn } from "./json";

export const wantsToHearOfMessages = (settings: { enableMessageNotification?: unknown }): boolean =>
  isOn(settings.enableMessageNotification ?? true);

export const wantsToHearOfCalls = (settings: { enableCallNotifications?: unknown }): boolean =>
  isOn(settings.enableCallNotifications ?? true);
