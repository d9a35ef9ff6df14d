/*
 * Finds a person by number as soon as the last box is filled, with no button to press. The screen
 * holds the digits; a full number mounts a result that waits a moment, asks, and then shows a card
 * or a notice. The user's own number leads to the note to self instead of a lookup.
 */
import { useEffect, useState } from "react";
import { currentUserNumber } from "@/core/account";
import { isConcealing } from "@/core/appLock";
import { translateText } from "@/core/texts";
import { type Lookup, lookUpNumber } from "@/services/contacts/lookUp";
import { NoteToSelfContact } from "@/ui/home/rows/NoteToSelfContact";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { NUMBER_LENGTH, NumberBoxes } from "@/ui/kit/fields/NumberBoxes";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import { useLeave } from "@/ui/shell/navigation/place";
import form from "../number/form.module.css";
import { followPasted } from "../number/pastedInvitation";
import { DiretMesageComponent } from "./DiretMesageComponent";
import styles from "./lookup.module.css";

/** Time to correct the last digit, before a wrong number counts as a miss. */
const LOOKUP_DELAY_MS = 500;

/**
 * While concealing, any number gets the same answer and no lookup is made. The reason is "unknown"
 * and not "failed", so no retry is offered.
 */
async function find(number: string): Promise<Lookup> {
  if (isConcealing()) return { reason: "unknown", text: translateText("USER_NOT_EXISTS") };
  return lookUpNumber(number);
}

/** Lives for one number, so that a late answer has nowhere to show under another. */
function LookupResult({ number }: { number: string }) {
  const [lookup, setLookup] = useState<Lookup>();
  useEffect(() => {
    // An answer ends the effect. Trying again clears `lookup`, which runs the effect anew, with
    // the delay included.
    if (lookup) return;
    const timer = setTimeout(() => find(number).then(setLookup), LOOKUP_DELAY_MS);
    // Changing a digit unmounts this result and stops its timer. If the last digit is corrected
    // after 300 ms, the first number is never asked for, and the new one waits its own 500 ms.
    return () => clearTimeout(timer);
  }, [number, lookup]);

  if (!lookup) return <ActivityIndicator className={styles.waiting} />;
  if (lookup.found) return <DiretMesageComponent user={lookup.found} />;
  return (
    <div className={styles.notice}>
      <p>{lookup.text}</p>
      {lookup.reason === "failed" && (
        <TextButton onClick={() => setLookup(undefined)}>{translateText("TRY_AGAIN")}</TextButton>
      )}
    </div>
  );
}

/**
 * The result is keyed by the number, so pasting one full number over another also starts with a
 * fresh state and timer. With a box still empty there is no result at all.
 */
export function SearchedContactComponent() {
  const [number, setNumber] = useState("");
  // While concealing, the own number is treated like any other and so comes out as not existing;
  // the note to self would give it away.
  const isOwn = number === currentUserNumber() && !isConcealing();
  const leave = useLeave();
  return (
    <Screen>
      <SettingHeaderComponent title={translateText("FIND_BY_QUON")} onBack={leave} />
      <ScrollArea>
        <div className={form.form}>
          <h2 className={form.heading}>{translateText("ENTER_THEIR_QUON")}</h2>
          <NumberBoxes
            value={number}
            onChange={setNumber}
            autoFocus
            onPaste={(event) => followPasted(event, leave)}
          />
        </div>
        <div className={styles.result} aria-live="polite">
          {number.length === NUMBER_LENGTH &&
            (isOwn ? <NoteToSelfContact /> : <LookupResult key={number} number={number} />)}
        </div>
      </ScrollArea>
    </Screen>
  );
}
