import { Words } from "@/ui/kit/Words";
import { searchSpans } from "./spans";

/** A text with what a search has found in it marked. */
export function Highlights({ text, searchText }: { text: string; searchText: string }) {
  return searchSpans(text, searchText).map(({ text, at, isMatch }) =>
    isMatch ? <mark key={at}>{text}</mark> : <Words key={at} text={text} />,
  );
}
