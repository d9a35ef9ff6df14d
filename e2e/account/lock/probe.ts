import { loadLowerFloors, register } from "@testing/phones/registration";
import { device, installDevice } from "@/device";
import { openBrowserDevice } from "@/device/browser";
import { createHash } from "@/wire/digest";

/** The lock over a stand-in for the chats. The first run on a phone registers its account. */
export async function start(pin: string): Promise<void> {
  installDevice(await openBrowserDevice());
  const phone = { ...(await loadLowerFloors()), device };
  if (!phone.globalState.currentUser) {
    await register(phone, { userName: "Mara Lindqvist", pin });
    await phone.corvelService.set({
      pin: await createHash(pin),
      digitPin: [...pin],
      pinLength: pin.length,
    });
  }
  (await import("./page")).drawLockedPage();
}

/** As work does that has ended. Resolves once the notice would be there. */
export async function say(text: string): Promise<void> {
  const { alertRequests, alertService } = await import("@/core/alerts");
  const said = new Promise<void>((resolve) => void alertRequests.subscribe(resolve));
  alertService.show(text);
  await said;
  await new Promise(requestAnimationFrame);
}
