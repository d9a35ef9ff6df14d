/*
 * Sends one member three key changes in a row and checks the chat line, the key in use and what is
 * acknowledged after each kind of outcome. The first key can't be opened, the second opens but
 * fails to be stored, and the third is the second's content again with storage working. Messages
 * count up their stamps, so the acknowledgements at the end show which of the three were finished.
 */
import { eventually } from "@testing/phones/chatting";
import { historyOn, loadGroups } from "@testing/phones/grouping";
import { openMessenger, openServer } from "@testing/phones/messenger";
import { expect, test, vi } from "vitest";
import { EGroupTypes } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";

test("a new key is told of even if it doesn't open, but not if it can't be stored", async () => {
  const testServer = await openServer();
  const acknowledge = vi.spyOn(testServer.store.groupPosts, "waitingAs");
  const ada = await openMessenger(testServer, "Ada", {
    load: async () => {
      const { fetchGroupKey } = await import("../keys/groupKeys");
      return { ...(await loadGroups()), ...(await import("../uncalled")), fetchGroupKey };
    },
  });
  const { groupId } = await ada.groupActions.create({ name: "Walkers", members: [] });
  const { getUserKeys, getSharedSecretKey, encryptMessage } = ada.cryptoService;
  const [server, pair] = await Promise.all([getUserKeys(), getUserKeys()]);
  // The new private key is sealed with a secret made from the server's private key and Ada's
  // public one. Ada reaches the same secret from her own private key and the server's public key,
  // which travels as spublickey.
  const secretKey = await getSharedSecretKey({
    myPrivateKey: server.privateKey,
    otherUserPublicKey: ada.corvelService.get().publicKey,
  });
  const key = await encryptMessage({ message: pair.privateKey, secretKey });
  const content = { key, publicKey: pair.publicKey, spublickey: server.publicKey };

  let created = 1;
  const linesAfter = async (change: object) => {
    const message = { groupId, user: ada.userNumber, created: String(created++) };
    await ada.groupKeyChangeOffline({ ...message, content: { ...content, ...change } });
    const lines = await historyOn(ada, groupId);
    // This counts all key lines in the history so far, not just new ones, so an unchanged number
    // means that the latest change left none.
    return lines.filter(({ type }) => type === EGroupTypes.KEY_CHANGED).length;
  };
  const keyInUse = async () => (await ada.dbService.getConversationsbyId(groupId))?.publicKey;
  // A connection that has just begun may have seen the group before it had its key, and be fetching that too.
  await ada.fetchGroupKey(groupId, ada.userNumber);

  expect(await linesAfter({ key: "sealed for somebody else", publicKey: "other" })).toBe(1);
  expect(await keyInUse()).not.toBe("other");
  // The rejection holds for one call only. The next change, with the same content, therefore
  // reaches the real method and succeeds.
  vi.spyOn(ada.dbService, "updateGroupKeys").mockRejectedValueOnce(new ExpectedError("Disk full"));
  expect(await linesAfter({})).toBe(1);
  expect(await linesAfter({})).toBe(2);
  expect(await keyInUse()).toBe(pair.publicKey);
  const letGo = () => acknowledge.mock.calls.flatMap(([, done]) => done.map((it) => it.messageId));
  // Message 2 is missing because its key wasn't stored. Message 1 is there although its key never
  // opened, since trying again wouldn't help.
  await eventually(letGo).toEqual(["1", "3"]);
});
