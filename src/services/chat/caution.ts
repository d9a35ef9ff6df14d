import { accountKey, currentUserNumber } from "@/core/account";
import { navigationEmit, Screens } from "@/core/navigation";
import { prefService } from "@/core/prefs";
import { enumeration } from "@/wire/enumeration";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";

/** Sign-up stores "false" under `accountKey(QUONCAUTION)`: the caution hasn't been shown yet. */
export const EHOMESCREENPOPUPS = enumeration("QUONCAUTION");

/** Warns once about giving the user number away. Resolves when the chat may be shown. */
export async function showFinancialModal(partner?: string): Promise<true> {
  if (partner === currentUserNumber() || partner === OFFICIAL_NUMBERS.marketing) return true;
  const key = accountKey(EHOMESCREENPOPUPS.QUONCAUTION);
  if (prefService.getSetting(key) !== "false") return true;
  prefService.setSetting(key, "true");
  return new Promise((resolve) =>
    navigationEmit({
      type: "navigate",
      routeName: Screens.QuonCaution,
      params: { callback: () => resolve(true) },
    }),
  );
}
