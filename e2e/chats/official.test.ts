/*
 * The support team and the official account are tested against a real server in the same process,
 * whose settings and store the test reaches directly. A small local HTTP server takes the place of
 * the translation service. Ada becomes a support member halfway through, answers Ben with a
 * prepared greeting, and then a post to everybody must arrive on all three phones.
 */
import { createServer } from "node:http";
import { json } from "node:stream/consumers";
import { expect, onTestFinished, test } from "vitest";
import { z } from "zod";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";
import { frontScreen, register, unlock } from "../steps/accounts";
import { leaveChat, messageField, messageRow, openChat, write } from "../steps/chats";
import { openFriends } from "../steps/friends";
import { chooseAction } from "../steps/messageActions";

/** A translation service that knows one sentence. */
async function openTranslator(): Promise<string> {
  const translator = createServer(async (request, response) => {
    const { q } = z.object({ q: z.string() }).parse(await json(request));
    // Any other text comes back unchanged, so only this exact sentence can produce the translation
    // that the test waits for.
    const translatedText = q === "Où est mon code ?" ? "Where is my code?" : q;
    response.end(JSON.stringify({ translatedText }));
  });
  onTestFinished(() => void translator.close());
  // Port 0 lets the system choose a free one. It is known only once the server listens, so the
  // address is read after this wait.
  await new Promise<void>((resolve) => translator.listen(0, "127.0.0.1", resolve));
  const { port } = z.object({ port: z.number() }).parse(translator.address());
  return `http://127.0.0.1:${port}`;
}

test("the support team answers a customer, and everybody hears from the official account", async () => {
  // The server gets this very array, still empty, and Ada's number is pushed into it later.
  // Passing a copy would leave her a customer.
  const supportTeam: string[] = [];
  const { world, ada, ben, adas } = await openFriends({
    ben: { theme: "light" },
    settings: { supportTeam, translateUrl: await openTranslator() },
  });
  await openChat(ben, "Ada");
  await write(ben, "Où est mon code ?");
  await openChat(ada, "Ben");
  await ada.sees("Où est mon code ?");
  // The phone hears of the new team member as it connects, when the chat is open already.
  supportTeam.push(adas);
  await ada.cutNetwork();
  await ada.restart();
  await unlock(ada);
  await openChat(ada, "Ben");
  await ada.restoreNetwork();
  await ada.page.getByRole("button", { name: "Welcome English" }).waitFor();
  await chooseAction(ada, "Où est", "Translate");
  await messageRow(ada, "Où est").getByText("Where is my code?").waitFor();
  await messageField(ada).fill("Hello Ben.");
  await ada.tap("Welcome English");
  await expect
    .poll(() => messageField(ada).inputValue())
    .toMatch(/^Hello Ben\.\nWelcome to Yarvo support/);
  await ada.tap("Send");
  await ben.sees("How can we help?");

  // Even somebody who has no contacts yet finds the support, in place of the first steps.
  const newcomer = await world.phone("phone-c");
  const evas = await register(newcomer, "Eva");
  await leaveChat(ada);
  await leaveChat(ben);
  const { officialPosts, inbox, devices } = world.server.store;
  const post = officialPosts.add({
    author: OFFICIAL_NUMBERS.marketing,
    receiver: null,
    content: {
      text: "Groups have grown. More at https://example.com/groups",
      action: "QUICK_GUIDE",
      buttonText: "See how",
    },
  });
  // It reaches her while another tab is in front.
  await expect.poll(() => officialPosts.find(post)?.endedAt).toBeTruthy();
  await expect.poll(() => devices.holding(evas).flatMap(inbox.waitingFor)).toEqual([]);
  for (const phone of [ada, ben, newcomer]) {
    await openChat(phone, "YarvoTeams");
    await phone.sees("Groups have grown");
  }
  await ben.tap("Copy link");
  const clipboard = () => ben.page.evaluate(() => navigator.clipboard.readText());
  await expect.poll(clipboard).toBe("https://example.com/groups");
  await ben.tap("See how");
  await frontScreen(ben, "quickGuide").waitFor();
});
