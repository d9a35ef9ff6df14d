/*
 * Decides which words stand with a photo or video, and draws them, with the matches marked while
 * the chat is being searched. An empty string means that there is no caption to show.
 */
import { isImageOrVideo } from "@/core/helpers/content";
import { Words } from "@/ui/kit/Words";
import { type MessageRecord, visualContentOf } from "@/wire/records/message";
import { useChat } from "../../session/context";
import { Highlights } from "../../text/Highlights";
import { isDisappearing } from "../disappearing/expiry";
import { isReceivedViewOnce } from "../quote/quoteRules";

/** The words of a disappearing message wait for its file, whose coming starts the clock. */
export function captionOf(message: MessageRecord, isHere: boolean): string {
  if (!isImageOrVideo(message.type) || isReceivedViewOnce(message)) return "";
  if (isDisappearing(message) && !isHere) return "";
  return visualContentOf(message.content).text ?? "";
}

export function Caption({ text }: { text: string }) {
  const searchText = useChat(({ search }) => search.text);
  // An empty search text counts as no search, so the plain words are drawn.
  return searchText ? <Highlights text={text} searchText={searchText} /> : <Words text={text} />;
}
