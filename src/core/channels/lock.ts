import { channel } from "../events";

export const lockChannels = {
  /** True takes the PIN lock away; anything else puts it up, unless the PIN may be skipped. */
  openSecurityPin: channel<boolean | undefined>("openSecurityPin"),
  /** The PIN was changed elsewhere; `globalState` holds its length and who changed it. */
  pinUpdatedFromVemmo: channel("pinUpdatedFromVemmo"),
  reverseOrDecoyEnabled: channel<boolean>("reverseOrDecoyEnabled"),
  lockChanged: channel("lockChanged"),
  ScreenshotTaken: channel("ScreenshotTaken"),
};
