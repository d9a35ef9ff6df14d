import { eventually, load } from "@testing/phones/chatting";
import { openMessenger, openServer, storeFriend } from "@testing/phones/messenger";
import { expect, test, vi } from "vitest";

test("somebody who shares only a group is shown by his new name, for which the server is asked once an hour", async () => {
  const server = await openServer();
  const ada = await openMessenger(server, "Ada", {
    load: async () => ({ ...(await load()), ...(await import("./strangers")) }),
  });
  const ben = await openMessenger(server, "Ben");
  await storeFriend(ada, ben);
  await ben.apiService.updateUser({ userName: "Benjamin" });

  const lookUp = vi.spyOn(ada.apiService, "getUserReferral");
  for (let shown = 0; shown < 3; shown++) ada.refreshStranger(ben.userNumber);
  const nameOnAdas = () => ada.dbService.getFriendInPreferences(ben.userNumber)?.userAlias;
  await eventually(nameOnAdas).toBe("Benjamin");
  ada.refreshStranger(ben.userNumber);
  expect(lookUp).toHaveBeenCalledTimes(1);

  await ben.apiService.updateUser({ userName: "Benedict" });
  const inAnHour = performance.now() + 3_600_000;
  vi.spyOn(performance, "now").mockReturnValueOnce(inAnHour);
  ada.refreshStranger(ben.userNumber);
  await eventually(nameOnAdas).toBe("Benedict");
});
