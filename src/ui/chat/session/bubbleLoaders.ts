import type { MessageRecord } from "@/wire/records/message";

const loaders = new Map<string, () => Promise<void>>();

/** Has `load`, which never rejects, fetch the bubble's code with the first message of this type. */
export function loadWith(type: string, load: () => Promise<void>): void {
  loaders.set(type, load);
}

/** So that a row has its real height from its first drawing. Never rejects. */
export async function loadBubblesFor(messages: readonly MessageRecord[]): Promise<void> {
  const types = new Set(messages.map(({ type }) => type));
  await Promise.all([...types].map((type) => loaders.get(type)?.()));
}
