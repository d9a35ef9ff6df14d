/**
 * The protections that hold on this phone from the moment they are chosen, also without a
 * connection. What the server hasn't been told yet is sent again, and outranks its own copy.
 */
import { apiService } from "@/api";
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { createKeyedQueue } from "@/core/async/serial";
import { type Corvel, corvelService } from "@/core/corvel";
import { inBackground } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { isSocketConnected, socketState } from "@/core/state/socket";
import { isOn } from "@/wire/json";

const SENDERS = {
  isReversePinEnabled: (isEnabled: boolean) =>
    apiService.reversePinToggle({ Reversepin: isEnabled }),
  stealthWipeout: (stealthWipeout: boolean) => apiService.updateUser({ stealthWipeout }),
};
export type Protection = keyof typeof SENDERS;
const PROTECTIONS = Object.keys(SENDERS) as Protection[];

const inTurn = createKeyedQueue();

/** What the server's copy of the account doesn't know yet. */
export function unsentProtections(account: string): Corvel {
  const held = prefs.UNSENT_PROTECTIONS.of(account).get();
  const unsent = PROTECTIONS.filter((name) => name in held);
  return Object.fromEntries(unsent.map((name) => [name, isOn(held[name])]));
}

async function sendUnsent(account: string): Promise<void> {
  for (const name of PROTECTIONS) {
    const wanted = unsentProtections(account)[name];
    if (wanted === undefined || account !== currentUserNumber()) continue;
    await SENDERS[name](isOn(wanted));
    const { [name]: latest, ...others } = prefs.UNSENT_PROTECTIONS.of(account).get();
    if (isOn(latest) === wanted) await prefs.UNSENT_PROTECTIONS.of(account).save(others);
  }
}

export function sendUnsentProtections(): Promise<void> {
  const account = currentUserNumber();
  return inTurn(account, () => sendUnsent(account));
}

/** Resolves once the protection holds here. */
export async function setProtection(name: Protection, isEnabled: boolean): Promise<void> {
  const unsent = prefs.UNSENT_PROTECTIONS.of(requireCurrentUser());
  await unsent.save({ ...unsent.get(), [name]: isEnabled });
  await corvelService.set({ [name]: isEnabled });
  inBackground("Sending a protection", sendUnsentProtections());
}

/** Once, before the first connection. */
export function listenForUnsentProtections(): void {
  socketState.subscribe(() => {
    const account = currentUserNumber();
    if (!account || !isSocketConnected() || Object.keys(unsentProtections(account)).length === 0) {
      return;
    }
    inBackground("Sending a protection again", sendUnsentProtections());
  });
}
