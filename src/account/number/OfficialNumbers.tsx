import { supportNumber } from "@/core/helpers/people";
import { translateText } from "@/core/texts";
import { formatNumber, OFFICIAL_NUMBERS } from "@/wire/numbers";

/** Which accounts are ours: whoever says so from any other isn't one of us. */
export function OfficialNumbers() {
  return (
    <>
      <h2>{translateText("QUON_CAUTION_3")}</h2>
      <dl>
        <dt>{translateText("QUON_CAUTION_4")}</dt>
        <dd className="quon">{formatNumber(supportNumber())}</dd>
        <dt>{translateText("QUON_CAUTION_5")}</dt>
        <dd className="quon">{formatNumber(OFFICIAL_NUMBERS.marketing)}</dd>
      </dl>
    </>
  );
}
