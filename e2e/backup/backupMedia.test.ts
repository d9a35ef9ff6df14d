import { readFile } from "node:fs/promises";
import { expect, test } from "vitest";
import { EMsgTypes } from "@/wire/enums";
import type { Phone } from "../harness/phone";
import { enterPin, frontScreen, PIN } from "../steps/accounts";
import { leaveChat, openChat } from "../steps/chats";
import { openAda } from "../steps/friends";
import { isDrawn } from "../steps/media";
import { mediaIn } from "../steps/picking";
import { dismiss, openSetting } from "../steps/settings";
import { signIn } from "../steps/signIn";

const probeOf = (phone: Phone) => phone.probe<typeof import("../probes/backupMedia.probe")>();
const bubbleOf = (phone: Phone, created: string) => phone.page.getByTestId(`message_${created}`);
const readClip = () => readFile(new URL("../fixtures/clip.mp4", import.meta.url), "base64");

const sorted = (files: Buffer[]) => files.map((file) => file.toString("base64")).sort();

test("pictures come back into the open chat, one after the other", async () => {
  const { world, ada, adas, bens } = await openAda({
    probe: new URL("../probes/backupMedia.probe.ts", import.meta.url),
  });
  const clip = { type: EMsgTypes.video, imageMetaData: { width: 96, height: 64 } };
  const sent = [
    await probeOf(ada).sendPictures(bens, ["teal"], { type: EMsgTypes.image, text: "North" }),
    await probeOf(ada).sendFiles(bens, [await readClip()], clip),
    await probeOf(ada).sendPictures(bens, ["gold", "navy"], { type: EMsgTypes.multiImages }),
  ];
  await openChat(ada, "Ben");
  for (const created of sent) {
    await bubbleOf(ada, created).getByRole("img", { name: "Sent" }).waitFor();
  }
  await leaveChat(ada);
  expect(await probeOf(ada).backUpWithMedia()).toBe("done");
  const files = sorted(await mediaIn(ada, "/documents/Yarvo"));
  expect(files).toHaveLength(4);
  await ada.kill();

  const next = await world.phone("phone-c");
  await signIn(next, adas, PIN, "RestoreBackupScreen");
  let letThrough = () => {};
  const opened = new Promise<void>((resolve) => {
    letThrough = resolve;
  });
  await next.page.context().route(/\/tiles\/./, async (route) => {
    await opened;
    await route.continue();
  });
  await next.tap("Restore");
  await next.sees("Restoring media from your backup");
  await openChat(next, "Ben");
  for (const created of sent.slice(0, 2)) {
    await bubbleOf(next, created).getByText("Not restored yet").waitFor();
  }
  letThrough();
  for (const created of sent) await isDrawn(bubbleOf(next, created));
  await expect.poll(async () => sorted(await mediaIn(next, "/documents/Yarvo"))).toEqual(files);
  await leaveChat(next);
  await next.noLongerSees("Restoring media from your backup");
});

test("whoever leaves files out of a full backup is told that they go, and they do at once", async () => {
  const { world, ada, adas, bens } = await openAda({
    probe: new URL("../probes/backupMedia.probe.ts", import.meta.url),
  });
  await probeOf(ada).sendPictures(bens, ["teal"], { type: EMsgTypes.image });
  expect(await probeOf(ada).backUpWithMedia()).toBe("done");
  await probeOf(ada).findServerFull();
  const stored = () => world.server.store.backupObjects.list(adas, `${adas}/tiles/`).length;
  const included = ada.page.getByRole("switch", { name: "Include photos" });

  await openSetting(ada, "Backup");
  await ada.sees("Your room on the server is full");
  await included.click();
  await dismiss(ada, "deleted from your backup now", "Delete");
  await frontScreen(ada, "verifyPin").waitFor();
  expect(stored()).toBe(1);
  await enterPin(ada);
  await expect.poll(stored).toBe(0);
  await ada.noLongerSees("Your room on the server is full");
  expect(await included.isChecked()).toBe(false);
});
