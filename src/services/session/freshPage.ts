import { onAccountLeft } from "@/core/corvel/current";
import { prefs } from "@/core/prefs";
import { device } from "@/device";
import { textFrom } from "@/wire/fields";
import { isOn } from "@/wire/json";

let wasLeft = false;
/** Whether this page was loaded for the sign-in that goes on here. */
let isFresh = false;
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
  /** The server has accepted its stored password, so only the PIN is still asked for. It has so many digits. */
  pinLength?: number;
  isPinAsked?: boolean;
  rememberAccount?: boolean;
}

/**
 * To be awaited before an account signs in. What the one before has begun may still wait for the disk or for an answer,
 * and would go on in the name of whoever is signed in by then. So this page ends, and the next goes on with `beginning`.
 */
export async function onFreshPage(beginning: Beginning): Promise<void> {
  if (wasLeft) await loadAnew(beginning);
}

/**
 * The same at the tap that begins a sign-in, where a newer release is taken along if it is here. This one may have lain
 * in a drawer for a year: what it doesn't know of a backup would be missing in the next.
 */
export async function onNewestPage(beginning: Beginning): Promise<void> {
  if (wasLeft || (!isFresh && (await device.screen.isNextReleaseHere()))) await loadAnew(beginning);
}

async function loadAnew(beginning: Beginning): Promise<void> {
  prefs.BEGINNING.set(beginning);
  prefs.BUNDLE_RESTARTED.set(true);
  // The next page shows the pad before all else.
  if (beginning.pinLength) (await import("../security/nextLock")).noteNextLock();
  await device.screen.restart();
  // Only a unit test's phone comes here.
  prefs.BEGINNING.remove();
}

export function takeBeginning(): Beginning {
  const { routeName, address, account, isPinAsked, rememberAccount } = prefs.BEGINNING.get();
  isFresh = Boolean(routeName || account);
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
