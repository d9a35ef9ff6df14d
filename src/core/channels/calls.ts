import { channel } from "../events";

export interface CallEvent {
  /** A member of `ECallConfigEventAction`. */
  action?: string;
  type?: string;
  from?: string;
  to?: string;
  data?: unknown;
}

export const callChannels = {
  callListners: channel<CallEvent>("callListners"),
};
