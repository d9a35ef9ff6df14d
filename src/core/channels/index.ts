import { appChannels } from "./app";
import { callChannels } from "./calls";
import { chatChannels } from "./chats";
import { lockChannels } from "./lock";
import { messageMenuChannels } from "./messageMenus";
import { settingsChannels } from "./settings";
import { socketChannels } from "./socket";

export * from "./built";
export { type GroupCallRoom, type IncomingCallData, incomingCallChannel } from "./calls";
export { convoConfigChannel } from "./chats";

/** The named channels of the event bus. Each area lists its own; a name stands in one of them. */
export const EListners = {
  ...appChannels,
  ...callChannels,
  ...chatChannels,
  ...lockChannels,
  ...messageMenuChannels,
  ...settingsChannels,
  ...socketChannels,
} as const;
