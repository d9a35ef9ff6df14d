import { test } from "vitest";
import { enterPin, frontScreen } from "../steps/accounts";
import { openAda } from "../steps/friends";
import { openSetting } from "../steps/settings";
import { confirmSignOut, signIn } from "../steps/signIn";
import { limitStorage } from "../steps/storage";

test("a sign-out that finds no room on the phone opens nothing, and the next start asks for the PIN", async () => {
  const { world, ada, adas } = await openAda();
  const lock = () => ada.page.getByTestId("pinComponent_View_1");
  await ada.restart();
  await lock().getByRole("switch").check();
  await enterPin(ada);
  await lock().waitFor({ state: "detached" });

  // Without a line the server can't sign the phone out in its place.
  await ada.cutNetwork();
  await ada.restart();
  await limitStorage(ada, 1);
  await openSetting(ada, "Log out");
  await ada.page.getByTestId("modal_SignoutModal").getByText("Log out", { exact: true }).click();
  await confirmSignOut(ada);
  await ada.sees(/had no room to save that/);

  await ada.open();
  await lock().getByText("Log out").click();
  await confirmSignOut(ada);

  await ada.restoreNetwork();
  await ada.open();
  await lock().waitFor();
  await signIn(await world.phone("phone-c"), adas);
  await frontScreen(ada, "initSelectionPage").waitFor();
  await ada.sees(/now on another device/);
});
