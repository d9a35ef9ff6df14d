import * as z from "zod/mini";
import type { EClienLogTypes } from "@/wire/enums";
import { unwrapJson } from "@/wire/json";
import { accepted } from "../requests/reply";
import { nodejsPost, post } from "../requests/userForms";

export interface ReportContentRequest {
  module: "message" | "user" | "group";
  /** By `module`: the chat id, the user number, or the group's name. */
  identifier: string;
  /** The reported person, or the group's creator. Empty for whoever knows the group by its link alone. */
  quon: string;
  /** By which the server finds its creator. */
  groupId?: string;
  /** The chosen reason, as it was shown. */
  contentTitle: string;
  comments: string;
  mediaUrl: "";
  content: "";
}

/** All of a message that may reach the server's log. Its other fields hold text and keys. */
export interface LoggedMessage {
  created?: string;
  type?: string;
  conversationId?: string;
  user?: string;
}

const translation = z.pipe(z.transform(unwrapJson), z.object({ translatedText: z.string() }));

export const reportContent = (body: ReportContentRequest) =>
  accepted(post("users/reportcontent", body));

/** Forgets the message request between the caller and `userNumber`. */
export const deleteSpam = (userNumber: string) =>
  accepted(post("users/deletespam", { userNumber }));

/** Hands the decrypted text to the server. Rejects when that has no translation service. */
export const translateTextToEnglish = (text: string) =>
  accepted(post("settings/translate", { text }), translation);

/** `about` may be a whole message record, or `{}`. */
export function addClientLog(about: LoggedMessage, logType: EClienLogTypes, message: string) {
  const { created, type, conversationId, user } = about;
  const metaData = JSON.stringify({ created, type, conversationId, user });
  return accepted(nodejsPost("addLog", { metaData, logType, message }));
}
