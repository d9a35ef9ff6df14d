/*
 * Checks when the settings offer a way to the support, and whether it leads to a mail or to a
 * chat. The modules under test are imported within `load`, which is handed to `openMessenger`. The
 * lookup from `adaWhereSupportIs` builds the rows anew at each call, so a test can see what a
 * restart of the server has changed.
 */
import { watchOutputs } from "@testing/outputs";
import { eventually } from "@testing/phones/chatting";
import { openMessenger, openServer } from "@testing/phones/messenger";
import { expect, test } from "vitest";

const ADDRESS = "help@chat.example.org";

async function load() {
  return {
    ...(await watchOutputs()),
    ...(await import("./rows")),
    ...(await import("@/core/helpers/people")),
    ...(await import("@/services/server/settings")),
  };
}

async function adaWhereSupportIs(settings: Parameters<typeof openServer>[0]) {
  const server = await openServer(settings);
  const ada = await openMessenger(server, "Ada", { load });
  await ada.getDailyMessages();
  // An empty record will do, as the support section doesn't read it.
  const contactRow = () => ada.rowsFor({}).support.find(({ text }) => text === "CONTACT_US");
  return { server, ada, contactRow };
}

test("where nobody is named, nothing offers to contact the support", async () => {
  const { contactRow } = await adaWhereSupportIs({});
  expect(contactRow()).toBeUndefined();
});

test("an address is written to, and a person of the team goes before it", async () => {
  // Kept at hand so that numbers can be pushed into it after the server was opened with it.
  const supportTeam: string[] = [];
  const { server, ada, contactRow } = await adaWhereSupportIs({
    supportEmail: ADDRESS,
    supportTeam,
  });
  expect(contactRow()?.detail).toBe(ADDRESS);
  await ada.pressRow(contactRow() ?? expect.fail());
  expect(ada.device.acts.at(-1)).toEqual(["writeMail", ADDRESS]);

  const ben = await openMessenger(server, "Ben");
  // Ada herself is named first, so the row has to pass over her own number to reach Ben.
  supportTeam.push(ada.userNumber, ben.userNumber);
  await server.restart();
  // The new team reaches Ada some time after the restart, so the vanished address is waited for.
  await eventually(() => contactRow()?.detail).toBeUndefined();
  await ada.pressRow(contactRow() ?? expect.fail());
  expect(JSON.stringify(ada.moves)).toContain(ben.userNumber);
  // Else the chat would warn of a stranger.
  expect(ada.isYarvoSupportTeam(ben.userNumber)).toBe(true);
});
