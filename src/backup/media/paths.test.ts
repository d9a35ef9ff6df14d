import { expect, test } from "vitest";
import { globalState } from "@/core/globalState";
import { backupSecrets } from "@/core/prefs/backupPrefs";
import { device } from "@/device";
import { verifyMediaContainerRoundTrip } from "../uncalled";
import { mediaObjectName } from "./containers";
import { resolveMediaFiles } from "./paths";

test.each<[type: string, content: unknown, names: string[]]>([
  ["voice", "Yarvo/a.m4a", ["a.m4a"]],
  ["voice", "file:///documents/Yarvo/a.m4a", ["a.m4a"]],
  ["voice", "./Yarvo/a.m4a", ["a.m4a"]],
  ["image", '{"path":"Yarvo/a.jpg","text":"It\'s"}', ["a.jpg"]],
  ["multiImages", '["Yarvo/a.jpg","https://files.test/b","Yarvo/a.jpg"]', ["a.jpg"]],
  ["vemmoMediaFile", "Yarvo/vemmoMedia/a.txt", ["vemmoMedia/a.txt"]],
  ["image", "Yarvo/still-encrypted.txt", []],
  ["document", "Yarvo/../secret.pdf", []],
  ["document", "/documents/secret.pdf", []],
  ["document", null, []],
])("the files of a %s with %s", (type, content, names) => {
  const { files, rejected } = resolveMediaFiles({ type, content });
  expect(files).toEqual(
    names.map((remoteName) => ({ remoteName, localPath: `/documents/Yarvo/${remoteName}` })),
  );
  if (names.length === 0) expect(rejected).not.toEqual([]);
});

test.each([
  ["folder/a.b.jpg", "folder/a.b"],
  [".jpg", ".jpg"],
  ["a", "a"],
  ["fol.der/a", "fol.der/a"],
])("the object of %s is %s", (name, object) => expect(mediaObjectName(name)).toBe(object));

test("the phone can test its containers, and cleans up", async () => {
  globalState.currentUser = "111111111";
  expect(await verifyMediaContainerRoundTrip()).toBe(false);
  await backupSecrets.secretKey.of("111111111").save("5e".repeat(32));
  expect(await verifyMediaContainerRoundTrip()).toBe(true);
  expect(await device.files.list("/documents/yarvobackup/selftest")).toEqual([]);
});
