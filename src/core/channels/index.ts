import { appChannels } from "./app";
import { callChannels } from "./calls";
import { chatChannels } from "./chats";
import { socketChannels } from "./socket";

export * from "./built";

/** The named channels of the event bus. Each area lists its own; a name stands in one of them. */
export const EListners = {
  ...appChannels,
  ...callChannels,
  ...chatChannels,
  ...socketChannels,
} as const;
