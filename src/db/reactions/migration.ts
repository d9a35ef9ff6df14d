import { delay } from "@/core/async/deadline";
import { createSharedRuns } from "@/core/async/serial";
import { tolerate } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { reactionsFrom } from "@/wire/records/message";
import type { Reaction } from "@/wire/records/reactions";
import { currentAccount } from "../engine/account";
import { readRows, writeAll } from "../engine/execute";
import { insertStatement } from "../engine/statements";

/** The copy reads every message, so it lets the start-up go first. */
const START_DELAY_MS = 4000;

/** A start asks for the copy twice. */
const copying = createSharedRuns<void>();

async function copyMaps(account: string): Promise<void> {
  const done = prefs.reactionsTableMigrated.of(account);
  if (!account || done.get()) return;

  const messages = await readRows<Reaction & { reactions: string }>(
    `SELECT conversationId, created AS messageId, isMessageFor AS reactionFor, reactions
     FROM messages WHERE isMessageFor = ? AND reactions NOT IN ('', '{}')`,
    [account],
  );
  const rows = messages.flatMap(({ reactions, ...message }) =>
    Object.entries(reactionsFrom(reactions)).flatMap(([emoji, senders]) =>
      senders.map((sender): Reaction => ({ ...message, emoji, sender })),
    ),
  );
  await writeAll(rows.map((row) => insertStatement("reactions", row, { onConflict: "ignore" })));
  done.set(true);
}

/** Once for each account, gives the reactions that stand only on their messages rows of their own. */
export async function migrateReactionsToTable(): Promise<void> {
  await delay(START_DELAY_MS);
  const account = currentAccount();
  await tolerate(
    "Copying the reactions",
    copying(account, () => copyMaps(account)),
  );
}
