import { Fragment } from "react";
import { keepNumbers } from "@/core/helpers/text";

/** More lines never fit into a preview. */
const MOST_LINES = 40;

/** A text's lines as one, each in its own direction. The first sets that of the whole. */
export function JoinedLines({ text }: { text: string }) {
  const lines = keepNumbers(text).split(/\n+/, MOST_LINES);
  return lines.map((line, index) =>
    index === 0 ? (
      line
    ) : (
      // biome-ignore lint/suspicious/noArrayIndexKey: a line has nothing but its place
      <Fragment key={index}>
        {" "}
        <bdi>{line}</bdi>
      </Fragment>
    ),
  );
}
