/*
 * Provides two screens for picking contacts in the screenshot settings, both drawn by
 * `ContactSelector`. The widened `RouteParams` ties each route's name to the parameters its screen
 * reads. Neither screen stores the result: the chosen numbers go to the callback that came with
 * the route, and without one they are dropped.
 */
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { ESSBlockMode } from "@/wire/enums";
import { ContactSelector } from "./ContactSelector";

type Numbers = readonly string[];

interface PolicyLists {
  excludedNumbers: Numbers;
  specificNumbers: Numbers;
}

declare module "@/core/navigation" {
  interface RouteParams {
    ssBlockContactSelector:
      | (Partial<PolicyLists> & { mode?: ESSBlockMode; callBack?(lists: PolicyLists): void })
      | undefined;
    blockUponSsContactSelector:
      | { selectedNumbers?: Numbers; callBack?(numbers: Numbers): void }
      | undefined;
  }
}

/** Whom the policy leaves out, or whom alone it names. */
export function SsBlockContactSelector({ params = {} }: ScreenProps<"ssBlockContactSelector">) {
  const { mode, excludedNumbers = [], specificNumbers = [], callBack } = params;
  // A missing mode counts as naming specific contacts. The list that isn't edited goes back as it
  // came: with EVERYONE_EXCLUDE, excluded [a] and specific [b], choosing [c] reports excluded [c]
  // and specific [b].
  const isExcluding = mode === ESSBlockMode.EVERYONE_EXCLUDE;
  return (
    <ContactSelector
      title={isExcluding ? "EXCLUDE_CONTACTS" : "CHOOSE_CONTACTS"}
      heading={isExcluding ? "SELECT_CONTACTS_TO_EXCLUDE" : "SELECT_SPECIFIC_CONTACTS"}
      initial={isExcluding ? excludedNumbers : specificNumbers}
      onDone={(numbers) =>
        callBack?.(
          isExcluding
            ? { excludedNumbers: numbers, specificNumbers }
            : { excludedNumbers, specificNumbers: numbers },
        )
      }
    />
  );
}

export function BlockUponSsContactSelector({
  params = {},
}: ScreenProps<"blockUponSsContactSelector">) {
  const { selectedNumbers = [], callBack } = params;
  return (
    <ContactSelector
      title="BLOCK_UPON_SCREENSHOT"
      heading="CHOOSE_CONTACTS"
      initial={selectedNumbers}
      offersAll
      onDone={(numbers) => callBack?.(numbers)}
    />
  );
}
