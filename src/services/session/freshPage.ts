import { onAccountLeft } from "@/core/corvel/current";
import { prefs } from "@/core/prefs";
import { device } from "@/device";
import { textFrom } from "@/wire/fields";
import { isOn } from "@/wire/json";

let wasLeft = false;
onAccountLeft(() => {
  wasLeft = true;
});

/** Where a page that was loaded anew goes on. */
interface Beginning {
  routeName?: "registerNumberScreen" | "loginNumberScreen";
  /** Of a link that was opened. */
  address?: string;
  /** The account that is to be opened, for its PIN or with its stored password. */
  account?: string;
  isPinAsked?: boolean;
  rememberAccount?: boolean;
}

/**
 * To be awaited before an account signs in. What the one before has begun may still wait for the disk or for an answer,
 * and would go on in the name of whoever is signed in by then. So this page ends, and the next goes on with `beginning`.
 */
export async function onFreshPage(beginning: Beginning): Promise<void> {
  if (!wasLeft) return;
  prefs.BEGINNING.set(beginning);
  prefs.BUNDLE_RESTARTED.set(true);
  await device.screen.restart();
  // Only a unit test's phone comes here.
  prefs.BEGINNING.remove();
}

export function takeBeginning(): Beginning {
  const { routeName, address, account, isPinAsked, rememberAccount } = prefs.BEGINNING.get();
  prefs.BEGINNING.remove();
  return {
    ...((routeName === "registerNumberScreen" || routeName === "loginNumberScreen") && {
      routeName,
    }),
    address: textFrom(address),
    account: textFrom(account),
    isPinAsked: isOn(isPinAsked),
    rememberAccount: isOn(rememberAccount),
  };
}
