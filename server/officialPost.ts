/**
 * The operator's way to write to people in an official account's name. It only puts the message into the
 * database, where the running server finds it within a second: so whoever may write there needs no password.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { parseArgs } from "node:util";
import { isMemberOf } from "@/wire/enumeration";
import { EMarketingActions } from "@/wire/enums";
import { formatNumber, OFFICIAL_NUMBERS } from "@/wire/numbers";
import { readSettings, StartError } from "./settings";
import { DATABASE_FILE } from "./store";
import { accountStore } from "./store/accounts";
import { openDatabase } from "./store/database";
import { MIGRATIONS } from "./store/migrations";
import { type OfficialPost, officialPostStore } from "./store/officialPosts";
import { SECOND } from "./time";

/**
 * Shown alone when the receiver or the text is missing, and after the reason when an option or
 * button is wrong. The buttons come from the enum, so a new action is listed without a change
 * here.
 */
const USAGE = `Posts a message in an official account's name:

  node --import tsx server/officialPost.ts --to <Quon, or "all"> "What it says"

  --button <action>   A button under it: ${Object.keys(EMarketingActions).join(", ")}
  --label <text>      What that button says, in place of the app's own words
  --from <Quon>       Another official account than ${formatNumber(OFFICIAL_NUMBERS.marketing)}`;

/** Phones accept unencrypted messages from these accounts. */
const AUTHORS: readonly string[] = [
  OFFICIAL_NUMBERS.marketing,
  OFFICIAL_NUMBERS.support,
  OFFICIAL_NUMBERS.supportInChina,
];
/**
 * Counted as JavaScript counts a string's length, so many an emoji takes two or more.
 */
const LONGEST_TEXT = 10_000;
/** Without any progress, the server isn't there, or has others to send first. */
const PATIENCE = 5 * SECOND;
/**
 * Five looks a second, so about 25 without progress before the command gives up.
 */
const LOOK_EVERY = SECOND / 5;

type Draft = Pick<OfficialPost, "author" | "receiver" | "content">;

/**
 * Numbers are shown in groups, and may be pasted that way: "123 456 789" becomes "123456789".
 */
const quonFrom = (given: string) => given.replace(/\s/g, "");

function readArguments() {
  const text = { type: "string" } as const;
  const options = { to: text, from: text, button: text, label: text };
  try {
    return parseArgs({ options, allowPositionals: true });
  } catch (error) {
    // parseArgs throws on an unknown option or a missing value. As a StartError it reaches the
    // operator as a message with the usage, without a stack trace.
    throw new StartError(`${error instanceof Error ? error.message : error}\n\n${USAGE}`);
  }
}

function readCommand(): Draft {
  const { values, positionals } = readArguments();
  const { to, button: action, label: buttonText } = values;
  const author = quonFrom(values.from ?? OFFICIAL_NUMBERS.marketing);
  const [words = "", ...more] = positionals;

  if (!to || !words.trim()) throw new StartError(USAGE);
  // Without quotes the shell hands over each word by itself, and only the first would be sent.
  if (more.length > 0) throw new StartError("Put what it says between quotes.");
  if (words.length > LONGEST_TEXT) {
    throw new StartError(`That is too long: ${LONGEST_TEXT} characters are the most.`);
  }
  if (!AUTHORS.includes(author)) {
    throw new StartError(
      `Only these can be named by --from: ${AUTHORS.map(formatNumber).join(", ")}.`,
    );
  }
  if (action !== undefined && !isMemberOf(EMarketingActions, action)) {
    throw new StartError(`There is no button ${action}.\n\n${USAGE}`);
  }
  if (buttonText && !action) throw new StartError("A label needs a button: name it with --button.");
  // Spreading undefined or an empty string adds nothing, so a plain post is just {"text":"News"},
  // without empty keys for the button.
  const content = { text: words, ...(action && { action }), ...(buttonText && { buttonText }) };
  // A null receiver stands for everybody, here and in the reports.
  return { author, receiver: to === "all" ? null : quonFrom(to), content };
}

function openStores(folder: string) {
  const file = join(folder, DATABASE_FILE);
  // Checked before opening, so that a wrong folder gets an answer that names the setting to
  // change.
  if (!existsSync(file)) {
    throw new StartError(`Yarvo has no data in ${folder}. Name its folder with YARVO_DATA.`);
  }
  try {
    const db = openDatabase(file, MIGRATIONS, { isGuest: true });
    return { accounts: accountStore(db), posts: officialPostStore(db), close: db.close };
  } catch (cause) {
    throw new StartError(`The data in ${folder} can't be used: ${cause}`);
  }
}

type Stores = ReturnType<typeof openStores>;

/** As it stands once it has ended, or makes no progress. */
async function follow({ posts }: Stores, id: number): Promise<OfficialPost> {
  let progress = "";
  // Measures the time since the last progress, not since the start: a post to many accounts is
  // followed for as long as it moves.
  let since = performance.now();
  for (;;) {
    const post = posts.find(id);
    if (!post) throw new Error("The message has gone from the database");
    // Both ways out return the post, and the caller tells them apart by endedAt, which is still
    // null when patience ran out.
    if (post.endedAt !== null || performance.now() - since > PATIENCE) return post;
    if (post.servedUpTo !== progress) {
      progress = post.servedUpTo;
      since = performance.now();
    }
    await delay(LOOK_EVERY);
  }
}

const accountsIn = (amount: number) => (amount === 1 ? "1 account" : `${amount} accounts`);

/**
 * For a post that has ended. With one receiver a single outcome decides, and if it is none of the
 * first three, the last line takes it to be a full queue.
 */
function reportToOne(quon: string, { sent, declined, absent }: OfficialPost["outcomes"]): string {
  if (sent > 0) return `Sent to ${quon}.`;
  if (declined > 0) return `Not sent: ${quon} has blocked this official account.`;
  if (absent > 0) return `Not sent: nobody is signed in as ${quon}.`;
  return `Not sent: too much waits for ${quon} already.`;
}

function reportToAll({ sent, declined, absent, full }: OfficialPost["outcomes"]): string {
  // A count of zero yields false and is filtered out. With 1 sent, 1 declined, 1 absent and 0
  // full, two reasons remain and the last isn't mentioned.
  const leftOut = [
    declined > 0 && `${accountsIn(declined)} without a wish for news`,
    absent > 0 && `${accountsIn(absent)} on no phone`,
    full > 0 && `${accountsIn(full)} for which too much waits already`,
  ].filter(Boolean);
  return `Sent to ${accountsIn(sent)}.${leftOut.length > 0 ? ` Left out: ${leftOut.join(", ")}.` : ""}`;
}

function reportOf({ receiver, endedAt, outcomes }: OfficialPost): string {
  if (endedAt !== null) {
    return receiver === null
      ? reportToAll(outcomes)
      : reportToOne(formatNumber(receiver), outcomes);
  }
  // Not ended yet: the counts are those of the last look, and the post stays in the database for
  // the server to go on with.
  const { sent } = outcomes;
  const soFar = sent > 0 ? `Sent to ${accountsIn(sent)} so far. The rest` : "Not sent yet. It";
  return `${soFar} goes out by itself, as soon as Yarvo runs and has sent what was posted before.`;
}

async function post(): Promise<void> {
  // The arguments are checked before the settings are read or the database is opened, so a
  // mistyped command leaves nothing behind.
  const draft = readCommand();
  const { dataFolder } = readSettings(process.env);
  const stores = openStores(dataFolder);
  try {
    const { receiver } = draft;
    // Asked before the post is added, since a typing error in the number should not become a
    // stored post. A post to all has no single account to look up.
    if (receiver !== null && stores.accounts.find(receiver)?.state !== "active") {
      throw new StartError(`No open account has the Quon ${receiver}.`);
    }
    // Once added, the post no longer depends on this process, which merely watches it.
    const outcome = await follow(stores, stores.posts.add(draft));
    console.log(reportOf(outcome));
    // Scripts can rely on the exit code: 1 if the post ended without reaching anybody, 0 if it
    // reached someone or still waits.
    if (outcome.endedAt !== null && outcome.outcomes.sent === 0) process.exitCode = 1;
  } finally {
    stores.close();
  }
}

try {
  await post();
} catch (error) {
  // Only a StartError is meant for the operator. Anything else is thrown on, with its stack trace.
  if (!(error instanceof StartError)) throw error;
  console.error(error.message);
  process.exitCode = 1;
}
