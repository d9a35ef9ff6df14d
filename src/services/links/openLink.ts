import { alertService } from "@/core/alerts";
import { translateText } from "@/core/texts";
import { device } from "@/device";

/** "example.org:8080" names a port, not a scheme. */
const HAS_SCHEME = /^[a-z][a-z\d+.-]*:(?!\d)/i;

/**
 * Opens a web page in a new tab, and gives whether it did. The device refuses every scheme but http
 * and https.
 */
export function openLink(url: string): boolean {
  const address = url.trim();
  try {
    device.links.openURL(HAS_SCHEME.test(address) ? address : `http://${address}`);
    return true;
  } catch {
    alertService.show(translateText("LINK_CANNOT_BE_OPENED"));
    return false;
  }
}

/** For addresses that only some builds name. */
export function openLinkIfNamed(url: string): boolean {
  if (url) return openLink(url);
  alertService.show(translateText("NOT_AVAILABLE_HERE"));
  return false;
}
