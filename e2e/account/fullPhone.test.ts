import { test } from "vitest";
import { enterPin, frontScreen } from "../steps/accounts";
import { openAda } from "../steps/friends";
import { openSetting } from "../steps/settings";
import { confirmSignOut } from "../steps/signIn";
import { limitStorage } from "../steps/storage";

test("a sign-out on a full phone holds at the next start, without a line too", async () => {
  const { ada } = await openAda();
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
  await frontScreen(ada, "initSelectionPage").waitFor();

  await ada.restart();
  await frontScreen(ada, "initSelectionPage").waitFor();
  await lock().waitFor({ state: "detached" });
});
