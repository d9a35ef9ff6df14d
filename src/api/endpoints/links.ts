import * as z from "zod/mini";
import { textOrEmpty } from "@/wire/records/account";
import { path } from "../requests/path";
import { accepted, filledText, reply } from "../requests/reply";
import { changeByGet, get, post } from "../requests/userForms";

const linkOwner = z.object({ userNumber: filledText, userName: textOrEmpty });
const business = z.object({ Quon: filledText, displayName: textOrEmpty });

export const createShareURL = () => accepted(get("users/sharelink"), filledText);

/** `key` is what follows the last slash of a share link or QR link. */
export const getShareURLData = (key: string) =>
  reply(get(path`users/linkinfo?key=${key}`), linkOwner);

/** Declines the invitation. */
export const addLinkAction = (key: string) =>
  accepted(changeByGet(path`users/linkaction?key=${key}`));

export const createQRLink = () => reply(get("users/qrlink"), filledText);

/** The link before it stops working. */
export const resetQRLink = () => accepted(changeByGet("users/reset"), filledText);

export const getBizLinkInfo = (key: string) => reply(post("users/bizlinkinfo", { key }), business);
