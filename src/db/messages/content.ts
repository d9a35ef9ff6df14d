/** Turns a message's content into the text that its row stores. */
import { isSpecialNumber } from "@/core/helpers/people";
import { EMsgTypes } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";
import { hasTrait } from "@/wire/messageTypes";
import {
  type MessageDraft,
  mediaPathsOf,
  type VisualContent,
  visualContentOf,
} from "@/wire/records/message";

const MEDIA_FOLDER = "Yarvo/";
const COMPANION_FOLDER = "vemmoMedia/";

export type Content = Pick<MessageDraft, "type" | "content" | "user">;

/** The path from its folder on. A peer chooses it and a later delete follows it, so it may not climb. */
function cutPath(path: string, folder = MEDIA_FOLDER): string {
  const cut = path.slice(Math.max(0, path.indexOf(folder)));
  if (cut.split(/[/\\]/).includes("..")) {
    throw new ExpectedError("A message may not name a file outside the media folder");
  }
  return cut;
}

interface VisualOptions {
  /** Keeps the button that an announcement carries under its picture. */
  withButton: boolean;
  defaultAction?: string | undefined;
}

export function storedVisual(
  content: unknown,
  { withButton, defaultAction }: VisualOptions,
): string {
  const given = visualContentOf(content);
  const stored: { [Name in keyof VisualContent]: string | null } = {
    path: cutPath(given.path),
    text: given.text ?? "",
  };
  if (withButton) {
    stored.imageunclickable = given.imageunclickable || "disable";
    stored.buttonText = given.button || given.buttonText || null;
    stored.action = given.action || defaultAction || null;
  }
  return JSON.stringify(stored);
}

/** The text of the `content` column. Throws for content that doesn't fit its type. */
export function storedContent({ type, content, user }: Content, defaultAction?: string): string {
  if (hasTrait(type, "captioned")) {
    // A tombstone and a message that ran out have no picture left to describe.
    if (content === "") return "";
    return storedVisual(content, { withButton: isSpecialNumber(user ?? ""), defaultAction });
  }
  if (type === EMsgTypes.voice || type === EMsgTypes.file) {
    if (typeof content !== "string") throw new Error(`The content of a ${type} must be a path`);
    return cutPath(content);
  }
  if (type === EMsgTypes.multiImages) {
    const paths = mediaPathsOf({ type, content }).map((path) => cutPath(path));
    // A text that holds no list is ciphertext that still waits for its key.
    return paths.length === 0 && typeof content === "string" ? content : JSON.stringify(paths);
  }
  if (typeof content !== "string") return JSON.stringify(content);
  return type === EMsgTypes.vemmoMediaFile ? cutPath(content, COMPANION_FOLDER) : content;
}
