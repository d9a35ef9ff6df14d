/** Tells what a link is for, and how the app follows it. */
import * as z from "zod/mini";
import { globalState } from "@/core/globalState";
import { parseUrl } from "@/core/helpers/urls";
import { resolveInside } from "@/core/media/mediaPaths";
import { device, type SharedFile } from "@/device";
import { parseJson } from "@/wire/json";
import { checked, textShape, userNumberShape } from "@/wire/socket/shapes";

const RESTORE_MARKER = "restoreBackup=";
const IGNORE_MARKER = "/ignore/";
const COMPANION_SHARE_HOST = "://vemmo-share.";
const COMPANION_SIGN_IN_HOST = "://vemmo-auth.";

export type LinkKind =
  | "restore"
  | "business"
  | "channel"
  | "ignored"
  | "companionShare"
  | "companionSignIn"
  | "group"
  | "personal";

export function kindOfLink(link: string): LinkKind {
  const markers: [LinkKind, string][] = [
    ["restore", RESTORE_MARKER],
    ["business", globalState.businessLinkKey],
    ["channel", globalState.channelLinkKey],
    ["ignored", IGNORE_MARKER],
    ["companionShare", COMPANION_SHARE_HOST],
    ["companionSignIn", COMPANION_SIGN_IN_HOST],
    ["group", globalState.groupInviteLinkPrefix],
  ];
  return markers.find(([, marker]) => link.includes(marker))?.[0] ?? "personal";
}

/** How the app stands when a link reaches it. */
interface Standing {
  isSignedIn: boolean;
  /** The app has started, and no lock covers it. */
  isOpen: boolean;
}

/** "waiting": the link is put aside, and followed as soon as the app is open. */
type Way = "nowhere" | "businessSignIn" | "signInFirst" | "waiting";

export function wayOf(kind: LinkKind, { isSignedIn, isOpen }: Standing): Way {
  if (kind === "channel" || kind === "ignored") return "nowhere";
  if (kind === "business" && isOpen) return "businessSignIn";
  return kind === "companionShare" && !isSignedIn ? "signInFirst" : "waiting";
}

export function keyOfLink(link: string): string {
  return link.slice(link.lastIndexOf("/") + 1);
}

/** The folder that a restore link names: plain, or as a JSON text. */
export function restoreFolderIn(link: string): string {
  const encoded = link.slice(link.indexOf(RESTORE_MARKER) + RESTORE_MARKER.length);
  const text = new URLSearchParams(`folder=${encoded.replaceAll("+", "%2B")}`).get("folder") ?? "";
  const folder = text.startsWith('"') ? parseJson(text) : text;
  return typeof folder === "string" ? folder : "";
}

/** This app has no channels, so a channel link yields its key and nothing more. */
export const handleChannelLink = keyOfLink;

/** Links open the app as "/?link=<the link>"; any other query on its own address is no link. */
export function linkCarriedBy(address: string | undefined): string | undefined {
  const url = address && parseUrl(address);
  if (!url) return undefined;
  const { origin, pathname, searchParams } = url;
  const isOwnPage = origin === device.info.origin && pathname === "/";
  return isOwnPage ? searchParams.get("link") || undefined : address;
}

export interface CompanionShare {
  /** The account for which the files are meant, if it matters. */
  userNumber: string | undefined;
  fileData: SharedFile[];
}

const sharedFileShape = z.object({
  filePath: z.string(),
  fileName: textShape,
  fileType: z.catch(z.enum(["image", "video", "document"]), "document"),
});
const companionShareShape = z.object({
  userNumber: z.optional(userNumberShape),
  fileData: z.optional(z.unknown()),
});

/** Anybody can write such a link, so it may only name what lies among the shared items. */
function sharedFileFrom(item: unknown): SharedFile[] {
  const file = checked(sharedFileShape, item);
  const folder = globalState.vemmoDirectoryAndroid.replace(/\/$/, "");
  const filePath = resolveInside(folder, file?.filePath);
  return file && filePath ? [{ ...file, filePath }] : [];
}

/** The JSON in the one parameter of a companion's share link; `undefined` if there is none. */
export function companionShareIn(link: string): CompanionShare | undefined {
  const [value = ""] = parseUrl(link)?.searchParams.values() ?? [];
  const share = checked(companionShareShape, parseJson(value));
  if (!share) return undefined;
  const fileData = [share.fileData].flat().flatMap(sharedFileFrom);
  return { userNumber: share.userNumber, fileData };
}
