import { alertService } from "@/core/alerts";
import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import { device } from "@/device";

/** "example.org:8080" names a port, not a scheme. */
const HAS_SCHEME = /^[a-z][a-z\d+.-]*:(?!\d)/i;

/** Opens a web page in a new tab. The device refuses every scheme but http and https. */
export function openLink(url: string): void {
  const address = url.trim();
  try {
    device.links.openURL(HAS_SCHEME.test(address) ? address : `http://${address}`);
  } catch {
    alertService.show(translateText("LINK_CANNOT_BE_OPENED"));
  }
}

/** For addresses that only some builds name. */
export function openLinkIfNamed(url: string): void {
  if (url) openLink(url);
  else alertService.show(translateText("NOT_AVAILABLE_HERE"));
}

export function getWebAgent(): void {
  openLinkIfNamed(globalState.userAgentServer);
}
