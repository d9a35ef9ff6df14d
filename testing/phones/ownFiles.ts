/** What a phone without friends keeps: its own messages, with their files. */
import { createHash, randomBytes } from "node:crypto";
import type { Settings } from "@server/settings";
import { createChatID } from "@/wire/chatId";
import type { MessageDraft } from "@/wire/records/message";
import { type BackupPhone, openBackupPhone } from "./backup";
import { openServer } from "./messenger";

/** By the time at which each was made. */
export type Drafts = Record<string, Partial<MessageDraft>>;

export const ownChatOf = ({ userNumber }: BackupPhone) => createChatID(userNumber, "222222222");

const namesIn = (content: unknown) => JSON.stringify(content).match(/Yarvo\/[\w./-]+/g) ?? [];

/** The files of the first message are empty, and the others hold random bytes. */
export async function keep(phone: BackupPhone, drafts: Drafts): Promise<void> {
  for (const [index, [created, draft]] of Object.entries(drafts).entries()) {
    await phone.dbService.addMessage({
      conversationId: ownChatOf(phone),
      created,
      time: created,
      type: "image",
      user: phone.userNumber,
      isMine: true,
      isMsgSent: true,
      content: "",
      ...draft,
    });
    for (const name of namesIn(draft.content)) {
      await phone.device.files.write(
        `/documents/${name}`,
        new Uint8Array(randomBytes(index * 90_000)),
      );
    }
  }
}

export async function adaWhoKeeps(drafts: Drafts, settings?: Partial<Settings>) {
  const server = await openServer(settings);
  const ada = await openBackupPhone(server);
  await keep(ada, drafts);
  return { server, ada };
}

/** The digests of the files in the media folder. */
export async function filesOn({ device }: BackupPhone): Promise<Record<string, string>> {
  const entries = (await device.files.list("/documents/Yarvo")).filter(
    (entry) => !entry.isDirectory,
  );
  const read = async (path: string) => {
    const content = await (await device.files.read(path)).arrayBuffer();
    return createHash("sha256").update(new Uint8Array(content)).digest("hex");
  };
  return Object.fromEntries(
    await Promise.all(entries.map(async ({ name, path }) => [name, await read(path)] as const)),
  );
}
