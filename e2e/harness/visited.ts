import { cp, rm } from "node:fs/promises";
import { join } from "node:path";
import { ADDRESS } from "./browser";
import { keptPath, makeOnce, VISITED } from "./kept";
import type { Phone } from "./phone";
import { BLANK_PATH } from "./site";
import { copyProfile, createWorld } from "./world";

/** Where a browser has the stored app, and beside each script what it has compiled of it. */
const STORED_APP = "Default/Service Worker";

/**
 * A browser keeps what it compiles from the first start on that needs no network. So the phone is started once more,
 * and of that start `saved`, a copy of the phone, gets nothing else.
 */
export async function addCompiled(saved: string, phone: Phone, use: () => Promise<void>) {
  await phone.start();
  await use();
  await phone.stop();
  await rm(join(saved, STORED_APP), { recursive: true });
  await cp(join(phone.profile, STORED_APP), join(saved, STORED_APP), { recursive: true });
}

/** By way of the empty page: the app would leave traces of its own, such as the device's name. */
async function storeApp(folder: string): Promise<void> {
  const world = await createWorld({ settings: ADDRESS });
  try {
    const phone = await world.phone(VISITED, { path: BLANK_PATH });
    await phone.page.evaluate(async () => {
      await navigator.serviceWorker.register("/service-worker.js", { type: "module" });
      await navigator.serviceWorker.ready;
    });
    await phone.stop();
    copyProfile(phone.profile, folder);
    await addCompiled(folder, phone, () => phone.page.waitForLoadState("networkidle"));
  } finally {
    await world.close();
  }
}

/** Makes what new phones begin with at a quick start. */
export async function keepVisited(): Promise<void> {
  const folder = keptPath(VISITED);
  if (folder) await makeOnce(folder, storeApp);
}
