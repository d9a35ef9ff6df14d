import { globalState } from "@/core/globalState";
import { parseUrl } from "@/core/helpers/urls";
import { keyOfLink, kindOfLink } from "./kinds";

/** On one machine every phone has a name of its own before ".localhost". */
const hostOf = (address: string) =>
  new URL(address).hostname.replace(/^.+\.localhost$/, "localhost");

/** Whether a scanned text is an invitation of this system, from a person or to a group. */
export function isOwnInvitation(text: string): boolean {
  if (!/^https?:\/\//i.test(text) || !parseUrl(text)) return false;
  if (hostOf(text) !== hostOf(globalState.linksUrl)) return false;
  return ["group", "personal"].includes(kindOfLink(text)) && keyOfLink(text) !== "";
}

/** People copy the whole message in which it came. */
export const invitationIn = (text: string): string | undefined =>
  text.match(globalState.linkRegex)?.find(isOwnInvitation);
