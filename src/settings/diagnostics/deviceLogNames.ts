/** How the person reads the name of a log that the phone's side keeps. */
export function titleOf(fileName: string): string {
  // "YARVO_STARTUP_1709651045000" gives three pieces, the last being the time.
  const pieces = fileName.split("_");
  // Tested before DATABASE, because a name like "A_NATIVE_DATABASE" contains both words.
  if (fileName.includes("NATIVE")) {
    return pieces.length === 4 ? `${pieces[3]} Native DB logs` : "Yarvo Native Database Logs";
  }
  if (fileName.includes("DATABASE")) return "Yarvo Database Logs";
  // "odd.txt" has no third piece, so the number is NaN, longTime gives an empty text and the file
  // name itself is used.
  return longTime(new Date(Number(pieces[2]))) || fileName;
}

/**
 * Handles the teens as well: 22 is "two" and gets "nd", while 12 is "other" and gets "th".
 */
const ORDINALS = new Intl.PluralRules("en", { type: "ordinal" });
const ENDINGS: Record<string, string> = { one: "st", two: "nd", few: "rd", other: "th" };

/** As in "March 5th 2024 3:04:05 pm". */
function longTime(date: Date): string {
  if (Number.isNaN(date.getTime())) return "";
  const day = date.getDate();
  const month = date.toLocaleString("en-US", { month: "long" });
  // Some engines put a narrow no-break space before AM or PM; a plain one keeps the text the same
  // everywhere.
  const time = date.toLocaleTimeString("en-US").replace(/\s/u, " ").toLowerCase();
  return `${month} ${day}${ENDINGS[ORDINALS.select(day)]} ${date.getFullYear()} ${time}`;
}

/** As in "Tue, Mar 5, 2024 3:04 PM". */
export function entryTime(time: string): string {
  const date = new Date(Number(time));
  const day = date.toLocaleDateString("en-US", {
    weekday: "short",
    month: "short",
    day: "numeric",
    year: "numeric",
  });
  const hour = date.toLocaleTimeString("en-US", { hour: "numeric", minute: "2-digit" });
  return `${day} ${hour.replace(/\s/u, " ")}`;
}
