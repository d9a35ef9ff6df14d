import { apiService } from "@/api";
import { RefusalError } from "@/api/errors";
import { watchAccount } from "@/core/async/lateReplies";
import { type Corvel, corvelService } from "@/core/corvel";
import { inBackground } from "@/core/debugLog";
import { emitDecoyModeSync } from "@/messaging/control/ownDevices/emit";
import { createHash } from "@/wire/digest";

/** Resolves with the fields that it stored, which it does only after the server has them. */
export async function saveDecoyPin(decoy: string): Promise<Corvel> {
  const isSameAccount = watchAccount();
  const { pin, isDecoyPinEnabled } = corvelService.get();
  const fields = { decoyPin: await createHash(decoy), isDecoyPinEnabled: true };
  const reply = await apiService.updateDecoyPin(pin ?? "", fields.decoyPin);
  if (reply.status === "error") throw new RefusalError(reply.data);
  if (isSameAccount() && !isDecoyPinEnabled) await apiService.updateUser({ IsEnticeKey: true });
  if (isSameAccount()) await corvelService.set(fields);
  return fields;
}

export async function switchOffDecoyPin(): Promise<void> {
  const isSameAccount = watchAccount();
  await apiService.updateUser({ IsEnticeKey: false });
  if (!isSameAccount()) return;
  await corvelService.set({ isDecoyPinEnabled: false, decoyPin: "" });
  inBackground("Telling the other devices", emitDecoyModeSync(false));
}
