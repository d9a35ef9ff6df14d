/** A visitor isn't told who is in a group, but how many they are. */
import { translateText } from "@/core/texts";
import type { ChatDetails } from "@/wire/records/conversation";

type Size = Pick<ChatDetails, "chatContainIDs" | "memberCount">;

export const isUnseen = ({ chatContainIDs, memberCount }: Size) =>
  chatContainIDs.length === 0 && memberCount > 0;

export const sizeText = ({ memberCount }: Size) =>
  `${translateText("GROUP_MEMBERS")}: ${memberCount}`;
