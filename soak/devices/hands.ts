import { link, loadLinking } from "@testing/linking";
import { type Messenger, openBlankMessenger, openMessenger } from "@testing/messenger";
import type { TestServer } from "@testing/server";

async function load() {
  const { togglePin } = await import("@/ui/home/actions/marks");
  const { muteFor, isMuted } = await import("@/ui/home/actions/mute");
  const { setFavorite } = await import("@/services/contacts/favorites");
  const { clearUpAfter } = await import("@/messaging/receive/effects/changes");
  const { setOfflineLock } = await import("@/services/contacts/offlineLock");
  const list = { togglePin, muteFor, isMuted, setFavorite };
  return { ...(await loadLinking()), ...list, clearUpAfter, setOfflineLock };
}

/** A device whose owner does what the screens offer, by the functions that they call. */
export type Hands = Messenger<Awaited<ReturnType<typeof load>>>;

export const openPhone = (server: TestServer, name: string): Promise<Hands> =>
  openMessenger(server, name, { load });

/** Another device of the same account, linked as a person does it. */
export async function openLaptop(server: TestServer, phone: Hands): Promise<Hands> {
  const laptop = await openBlankMessenger(server, { load });
  await link(phone, laptop);
  return laptop;
}
