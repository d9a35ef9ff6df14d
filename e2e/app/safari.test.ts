// What only Safari does is played to Chromium here; no real iPhone stands behind these tests.
import { expect, test } from "vitest";
import { openWorld, type Phone } from "../harness";
import { frontScreen, register, unlock } from "../steps/accounts";

/** As an iPhone's keyboard: the page keeps its size, and less of it is seen, further down. */
function showPartOfPage(phone: Phone, part: { height: number; offsetTop: number; scale: number }) {
  return phone.page.evaluate((values) => {
    for (const [name, value] of Object.entries(values)) {
      Object.defineProperty(visualViewport, name, { value, configurable: true });
    }
    visualViewport?.dispatchEvent(new Event("resize"));
  }, part);
}

test("in Safari's tab people are advised to install first, and the window stays above the keyboard", async () => {
  const world = await openWorld();
  const phone = await world.phone("phone-a");
  await phone.sees("Create account");
  await phone.page.evaluate(() => Object.assign(navigator, { standalone: false }));
  await phone.tap("Create account");
  await phone.sees("Add Yarvo to your Home Screen first");
  await phone.tap("OK");
  await phone.noLongerSees("Add Yarvo to your Home Screen first");
  await phone.tap("Create account");
  await phone.tap("Use the tab");
  await frontScreen(phone, "registerNumberScreen").waitFor();

  for (const [part, box] of [
    [
      { height: 500, offsetTop: 344, scale: 1 },
      { y: 344, height: 500 },
    ],
    [
      { height: 422, offsetTop: 200, scale: 2 },
      { y: 0, height: 844 },
    ],
    [
      { height: 844, offsetTop: 0, scale: 1 },
      { y: 0, height: 844 },
    ],
  ] as const) {
    await showPartOfPage(phone, part);
    expect(await phone.page.locator(".window").boundingBox()).toMatchObject(box);
  }
});

/** Runs in the page, which then has no more than an iPhone that stays at iOS 16. */
function growOld(): void {
  const lacking: [object, string[]][] = [
    [AbortSignal, ["any"]],
    [Blob.prototype, ["bytes"]],
    [Element.prototype, ["checkVisibility"]],
    [FileSystemFileHandle.prototype, ["createWritable"]],
    [Response, ["json"]],
    [URL, ["canParse", "parse"]],
    [globalThis, ["requestIdleCallback", "scheduler", "Notification", "PushManager"]],
  ];
  for (const [owner, names] of lacking) {
    for (const name of names) Reflect.deleteProperty(owner, name);
  }
}

test("on an old iPhone, lasting storage is asked for after the sign-up, and a refusal is said once", async () => {
  const world = await openWorld();
  const phone = await world.phone("phone-a");
  let requests = 0;
  await phone.page.exposeFunction("refuse", () => {
    requests++;
    return false;
  });
  // Refused only now: earlier, the start page would advise to install the app first.
  const refusing = "navigator.standalone = false, refuse()";
  await phone.page.addInitScript(`navigator.storage.persist = () => (${refusing})`);
  await phone.page.addInitScript(growOld);
  await phone.open();
  await phone.sees("Create account");
  expect(requests).toBe(0);

  await register(phone, "Ada");
  await expect.poll(() => requests).toBe(1);
  await phone.page.getByTestId("tab_messages").click();
  await phone.sees("This browser may clear your chats");
  // An app that Safari installs would start without the chats, so the note doesn't suggest it.
  expect(await phone.page.getByTestId("storageNote").textContent()).not.toContain("Installing");
  await phone.tap("Hide this note");
  await phone.noLongerSees("This browser may clear your chats");

  await phone.open();
  await unlock(phone);
  await phone.page.getByTestId("tab_messages").click();
  expect([requests, await phone.page.getByTestId("storageNote").count()]).toEqual([1, 0]);
});
