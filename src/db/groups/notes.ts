/*
 * Stores and looks up a note on a group under the account in use, so accounts don't share notes; a
 * missing row or null content reads as undefined.
 */
import { currentAccount, requireAccount } from "../engine/account";
import { findRow, insertRow } from "../engine/execute";

export async function updateGroupNoteByGroupId(groupId: string, content: string): Promise<void> {
  const note = { isNoteFor: requireAccount(), groupId, content };
  await insertRow("groupNotes", note, { onConflict: { keep: [] } });
}

export async function getGroupNoteByGroupId(groupId: string): Promise<string | undefined> {
  const note = await findRow("groupNotes", { isNoteFor: currentAccount(), groupId });
  return note?.content ?? undefined;
}
