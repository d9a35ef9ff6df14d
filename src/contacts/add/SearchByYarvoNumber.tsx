/*
 * Lets the person add a contact by typing a number and a name. The number may come filled in and
 * then be fixed; once it is complete, the focus moves to the name and the save button takes the
 * place of the invitation. Saving hands both to addByNumber, reports the new contact to the opener
 * and leaves, or shows why it failed and stays. If the screen is left any other way, the opener
 * hears "ERROR".
 */
import { useRef, useState } from "react";
import { currentUserNumber } from "@/core/account";
import { alertService, showMessage } from "@/core/alerts";
import { isConcealing } from "@/core/appLock";
import { isSpecialNumber } from "@/core/helpers/people";
import { trim } from "@/core/helpers/text";
import { notesText, translateText } from "@/core/texts";
import { addByNumber } from "@/services/contacts/addByNumber";
import { suggestedName } from "@/services/contacts/suggestedName";
import { createShareUrl } from "@/services/links/sharing";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { AnimatedRadioButton } from "@/ui/kit/fields/AnimatedRadioButton";
import { digitsOf, NUMBER_LENGTH, NumberBoxes } from "@/ui/kit/fields/NumberBoxes";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { marksFocus } from "@/ui/kit/gestures/marksFocus";
import { useBeforeRemove, useLeave } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import type { FriendProfile } from "@/wire/records/friend";
import form from "../number/form.module.css";
import { NameField } from "../number/NameField";
import { followPasted } from "../number/pastedInvitation";
import styles from "./add.module.css";

/**
 * The status decides the type of data, so checking for "OK" is enough to use the contact.
 */
export type AddResult = { status: "OK"; data: FriendProfile } | { status: "ERROR"; data: null };

export interface AddParams {
  /** Can't be changed on the screen. */
  prefilledNumber?: string;
  prefilledName?: string;
  /**
   * Its user name fills the name field when no prefilledName is given.
   */
  editingNameProps?: { isEditing?: boolean; otherUser?: { userName?: string } | null };
  /** The person has the account as a contact already, so there is nothing to ask of them. */
  isIamHisFriend?: boolean;
  /** Called once: with the new contact, or with "ERROR" when the screen is left without one. */
  callback?(result: AddResult): void;
}

declare module "@/core/navigation" {
  interface RouteParams {
    searchByYarvoNumber: AddParams | undefined;
  }
}

/** Reports once, and that nobody was added if the screen is left before. */
function useReport({ callback }: AddParams): (result: AddResult) => void {
  // A ref takes effect at once and redraws nothing; state would still show the old value to a
  // second report in the same moment.
  const isReported = useRef(false);
  function report(result: AddResult): void {
    if (isReported.current) return;
    isReported.current = true;
    callback?.(result);
  }
  // Leaving after a successful save comes through here too, but "OK" was reported first, so this
  // one is ignored.
  useBeforeRemove(() => report({ status: "ERROR", data: null }));
  return report;
}

/**
 * The real checkbox is hidden from view but keeps the keyboard and the label working; the radio
 * button beside it merely shows its state.
 */
function RequestChoice(props: { checked: boolean; onChange: (checked: boolean) => void }) {
  return (
    <label {...marksFocus} className={styles.check}>
      <input
        type="checkbox"
        className="unseen"
        checked={props.checked}
        onChange={({ target }) => props.onChange(target.checked)}
      />
      <AnimatedRadioButton isSelected={props.checked} />
      {translateText("SEND_REQUEST_TO_ADD_YOU_IN_THEIR_CONTACTS_LIST")}
    </label>
  );
}

/** For whoever has no number to type. */
function Invitation({ inert }: { inert: boolean }) {
  // Made inert once the number is complete, because the save button then takes its place.
  return (
    <div className={styles.invitation} inert={inert}>
      <p className="grow">{translateText("IF_DONT_HAVE_QUON")}</p>
      <AppButton variant="soft" compact iconName="Link" onClick={createShareUrl}>
        {translateText("SHARE_LINK")}
      </AppButton>
    </div>
  );
}

export function SearchByYarvoNumber({ params = {} }: ScreenProps<"searchByYarvoNumber">) {
  const prefilled = digitsOf(params.prefilledNumber ?? "");
  // Only a complete number is fixed. If some digits are missing, what was given stays in the boxes
  // and can be edited.
  const isFixed = prefilled.length === NUMBER_LENGTH;
  const [number, setNumber] = useState(prefilled);
  // Worked out once, when the screen opens, so later params don't overwrite what the person has
  // typed. A given name goes through suggestedName; failing that, the other user's name is taken,
  // or the field starts empty.
  const [name, setName] = useState(() => {
    const { prefilledName: userAlias, editingNameProps } = params;
    if (userAlias) return suggestedName({ userNumber: prefilled, userAlias });
    return userAlias ?? editingNameProps?.otherUser?.userName ?? "";
  });
  // On unless the person unticks it.
  const [wantsRequest, setWantsRequest] = useState(true);
  const [isSaving, setSaving] = useState(false);
  const numberField = useRef<HTMLInputElement>(null);
  const nameField = useRef<HTMLInputElement>(null);
  const leave = useLeave();
  const report = useReport(params);

  const isComplete = number.length === NUMBER_LENGTH;
  // While the number is incomplete the choice stays visible, since it can't be known yet whether
  // the number is a special one.
  const mayAsk = !params.isIamHisFriend && !(isComplete && isSpecialNumber(number, true));
  // A name made of spaces doesn't count as a name.
  const canSave = isComplete && trim(name) !== "";

  function changeNumber(digits: string): void {
    setNumber(digits);
    // The last digit moves the focus on, so the name can be typed without another tap.
    if (digits.length === NUMBER_LENGTH) nameField.current?.focus();
  }

  function startOver(): void {
    setNumber("");
    // After the alert has given the focus back to where it was.
    requestAnimationFrame(() => numberField.current?.focus());
  }

  async function onSave(): Promise<void> {
    // The name field can submit as well as the button, so the button's disabled state isn't
    // enough: this also stops an incomplete form and a second save during the first.
    if (!canSave || isSaving) return;
    setSaving(true);
    // The box may still be ticked while it is hidden, so the choice counts only where it can be
    // offered. A special number is saved without a request even though wantsRequest is true.
    const sendRequest = mayAsk && wantsRequest;
    const outcome = await addByNumber({ userNumber: number, name: trim(name), sendRequest });
    if (outcome.status === "OK") {
      // Must come before leaving, which would otherwise report "ERROR" for a contact that was
      // added.
      report(outcome);
      // If "Ann" was typed and the contact comes back as "Anna", the message shows "Anna". With a
      // fixed number no digit can have been mistyped, so nothing is shown.
      const { userAlias } = outcome.data;
      // With one wrong digit the new contact is somebody else, whom the saved name would hide for
      // good. By now a decoy PIN may have been entered.
      if (!isFixed && userAlias !== trim(name) && !isConcealing()) {
        showMessage(notesText(translateText("FRIEND_ADDED"), userAlias), "success");
      }
      // The saving state is left on, so the fields stay locked and no second save can start while
      // the screen goes away.
      return leave?.();
    }
    // After a failure the form opens again with everything still in it.
    setSaving(false);
    // Somebody who typed their own number gets empty boxes to start again once the alert closes. A
    // fixed number couldn't be retyped, so it is left alone.
    const isOwn = number === currentUserNumber() && !isFixed;
    alertService.show(outcome.data, { onClose: isOwn ? startOver : undefined });
  }

  // The invitation and the save button are inert in turn: with one digit missing only the
  // invitation can be reached, with the last one typed only the button. The paste handler is
  // skipped for a fixed number, which a pasted invitation must not replace.
  return (
    <Screen>
      <SettingHeaderComponent title={translateText("ADD_CONTACT_MANUALLY")} onBack={leave} />
      <ScrollArea>
        <div className={form.form}>
          <h2 className={form.heading}>
            {translateText(isFixed ? "THEIR_QUON" : "ENTER_THEIR_QUON")}
          </h2>
          <NumberBoxes
            ref={numberField}
            className={form.number}
            value={number}
            onChange={changeNumber}
            readOnly={isFixed || isSaving}
            autoFocus={!isFixed}
            onPaste={(event) => !isFixed && followPasted(event, leave)}
          />
          <NameField
            ref={nameField}
            value={name}
            onChangeText={setName}
            onSubmitEditing={onSave}
            readOnly={isSaving}
            autoFocus={isFixed}
          />
          {mayAsk && <RequestChoice checked={wantsRequest} onChange={setWantsRequest} />}
          <div className={styles.swap}>
            <Invitation inert={isComplete} />
            <div className={styles.save} inert={!isComplete}>
              <AppButton disabled={!canSave} showLoader={isSaving} onClick={onSave}>
                {translateText("SAVE")}
              </AppButton>
            </div>
          </div>
          <p className={form.hint}>{translateText("QUON_IS_UNIQUE_IDENTIFIER")}</p>
        </div>
      </ScrollArea>
    </Screen>
  );
}
