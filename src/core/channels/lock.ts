import { channel } from "../events";

export const lockChannels = {
  /** Puts the PIN lock up, unless the PIN may be skipped. */
  openSecurityPin: channel("openSecurityPin"),
  /** The PIN was changed elsewhere; `globalState` holds its length and who changed it. */
  pinUpdatedFromVemmo: channel("pinUpdatedFromVemmo"),
  reverseOrDecoyEnabled: channel<boolean>("reverseOrDecoyEnabled"),
  lockChanged: channel("lockChanged"),
  ScreenshotTaken: channel("ScreenshotTaken"),
};
