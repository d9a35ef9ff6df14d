import { currentUserNumber } from "@/core/account";
import { navigationEmit, Screens } from "@/core/navigation";
import { prefs } from "@/core/prefs";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";

/** Warns once about giving the user number away. Resolves when the chat may be shown. */
export async function showFinancialModal(partner?: string): Promise<true> {
  if (partner === currentUserNumber() || partner === OFFICIAL_NUMBERS.marketing) return true;
  const shown = prefs.QUONCAUTION.of(currentUserNumber());
  if (shown.get()) return true;
  shown.set(true);
  return new Promise((resolve) =>
    navigationEmit({
      type: "navigate",
      routeName: Screens.QuonCaution,
      params: { callback: () => resolve(true) },
    }),
  );
}
