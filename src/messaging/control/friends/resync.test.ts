import { friendOn, load, server, startChat, withServer } from "@testing/controlling";
import { openMessenger } from "@testing/messenger";
import { expect, test } from "vitest";

withServer();

test("a rebuilt friend list has working keys, however often it is asked for", async () => {
  const ada = await openMessenger(server, "Ada", {
    load: async () => ({ ...(await load()), ...(await import("./resync")) }),
  });
  const bob = await openMessenger(server, "Bob", { load });
  await startChat(ada, bob);
  const { secretKey } = (await friendOn(ada, bob)) ?? {};
  for (const _run of [1, 2]) {
    await ada.dbService.updateFriend({ userNumber: bob.userNumber, secretKey: "" });
    const shares: number[] = [];
    await ada.rebuildFriends((share) => shares.push(share));
    expect(await friendOn(ada, bob)).toMatchObject({ secretKey });
    expect(shares).toEqual([0.5, 0.5]);
  }
  await ada.goOffline();
  await expect(ada.rebuildFriends()).rejects.toThrow();
});
