/*
 * Makes a new group in two steps, name and then members, or adds people to a group that exists.
 * Both ways pick people through useChosenPeople and MemberPage, and compare the numbers they asked
 * for with those the server action reports as invited. Work that outlasts its page still finishes,
 * but it closes the modal only if the person is still here.
 */
import { useEffect, useState } from "react";
import { alertFailure } from "@/api/tellFailure";
import { useChosenPeople } from "@/contacts/picker/ChosenPeople";
import { alertService, showMessage } from "@/core/alerts";
import { inBackground } from "@/core/debugLog";
import { trim } from "@/core/helpers/text";
import { EAllModals, emitModalData, type PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { groupActions } from "@/groups/actions";
import { openQuickGroupChat } from "@/services/chat/opening";
import { yarvoUserNameValidation } from "@/services/checks/names";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import { useSpared } from "@/ui/shell/modals/filled";
import { useBackHandler } from "@/ui/shell/navigation/place";
import { useStillHere } from "@/ui/shell/navigation/useStillHere";
import { useFilled } from "@/ui/shell/navigation/useUnsaved";
import { type ChatDetails, toChatDetails } from "@/wire/records/conversation";
import { MemberPage } from "./MemberPage";
import { type GroupWords, NamePage } from "./NamePage";

const close = () => emitModalData(EAllModals.CreateGroupModal, false);

/** People who refuse invitations by now are left out, and that is said. */
function tellOfMissing(wanted: readonly string[], invited: readonly string[]): void {
  // Only the counts are compared: five wanted and three invited tells of two, without saying who
  // they are.
  const missing = wanted.length - invited.length;
  if (missing > 0) showMessage(translateText("NOT_ALL_INVITED", missing), "neutral");
}

/**
 * Holds the words and the chosen people for both steps, so they outlive the switch between
 * NamePage and MemberPage.
 */
function NewGroup() {
  const [words, setWords] = useState<GroupWords>({ name: "", description: "" });
  const [isChoosing, setChoosing] = useState(false);
  const [isCreating, setCreating] = useState(false);
  const chosen = useChosenPeople();
  // Spaces alone in the description count as a change but raise no question, since asks looks at
  // the trimmed text. While the group is being created nothing is asked either.
  const leave = useFilled("CreateGroupModal", {
    isChanged: words.name !== "" || words.description !== "",
    // A name alone is soon typed again.
    asks: trim(words.description) !== "" && !isCreating,
    leave: close,
  });
  const isStillHere = useStillHere();

  // The submit key of the name field comes here too, past the disabled button, so an empty name
  // has to be stopped again.
  function goOn(): void {
    const name = trim(words.name);
    if (!name) return;
    // A truthy result means that the name is refused. The trimmed name is checked, the one that
    // create sends, while the alert shows it as typed.
    if (yarvoUserNameValidation(name)) {
      alertService.show(translateText("IS_NOT_A_VALID_GROUP_NAME", words.name));
    } else setChoosing(true);
  }

  // From the members this leads back to the name, with the choice cleared and the words kept; from
  // the name it leaves the modal.
  function goBack(): void {
    if (isChoosing) {
      chosen.clear();
      setChoosing(false);
    } else leave?.();
  }

  // Answers true only while members are being chosen, when it has gone back a step itself; on the
  // name page it does nothing and answers false.
  useBackHandler(() => {
    if (isChoosing) goBack();
    return isChoosing;
  });

  // The button gives way to the progress mark at once, so a second press can't make a second
  // group.
  async function create(): Promise<void> {
    setCreating(true);
    try {
      const { name, description } = words;
      const group = { name: trim(name), description: trim(description), members: chosen.numbers };
      const { groupId, invited } = await groupActions.create(group);
      tellOfMissing(chosen.numbers, invited);
      // A person who has left this page finds the new group among the chats, and may already be
      // making the next one.
      if (!isStillHere()) return;
      // The modal goes first, then the chat opens.
      close();
      await openQuickGroupChat(groupId);
    } catch (error) {
      alertFailure("Creating a group", error);
      // Only a failure brings the button back; words and chosen people are still there for another
      // try.
      setCreating(false);
    }
  }

  return (
    <Screen>
      <SettingHeaderComponent
        title={translateText(isChoosing ? "CHOOSE_MEMBERS" : "NEW_GROUP")}
        showText={!isChoosing}
        onBack={goBack}
      >
        {isCreating ? (
          <ActivityIndicator />
        ) : (
          <TextButton
            disabled={isChoosing ? chosen.people.length === 0 : !trim(words.name)}
            onClick={isChoosing ? create : goOn}
          >
            {translateText(isChoosing ? "CREATE" : "NEXT")}
          </TextButton>
        )}
      </SettingHeaderComponent>
      {isChoosing ? (
        <MemberPage chosen={chosen} />
      ) : (
        <NamePage {...words} onChange={setWords} onSubmit={goOn} />
      )}
    </Screen>
  );
}

/**
 * Unlike NewGroup it has one step, and going back closes it without a question.
 */
function MoreMembers({ groupId }: { groupId: string }) {
  const [group, setGroup] = useState<ChatDetails>();
  const [isAdding, setAdding] = useState(false);
  const chosen = useChosenPeople();
  useSpared("CreateGroupModal", chosen.people.length > 0);
  const isStillHere = useStillHere();

  useEffect(() => {
    // Until the group has been read, or if it isn't stored, no list is shown: without the group,
    // MemberPage couldn't tell who is a member already.
    const shown = dbService
      .getConversationsbyId(groupId)
      .then((stored) => stored && setGroup(toChatDetails(stored)));
    inBackground("Reading a group", shown);
  }, [groupId]);

  async function add(): Promise<void> {
    setAdding(true);
    try {
      tellOfMissing(chosen.numbers, await groupActions.invite(groupId, chosen.numbers));
      // After success isAdding stays true, as the page is about to close.
      if (isStillHere()) close();
    } catch (error) {
      alertFailure("Inviting to a group", error);
      setAdding(false);
    }
  }

  return (
    <Screen>
      <SettingHeaderComponent title={translateText("ADD_MEMBERS")} showText onBack={close}>
        {isAdding ? (
          <ActivityIndicator />
        ) : (
          <TextButton disabled={chosen.people.length === 0} onClick={add}>
            {translateText("ADD")}
          </TextButton>
        )}
      </SettingHeaderComponent>
      {group && <MemberPage chosen={chosen} group={group} />}
    </Screen>
  );
}

/** Makes a group, or invites more people to one. */
export function CreateGroupModal({ groupId }: PropsOfModal<"CreateGroupModal">) {
  // An empty groupId counts as none and starts a new group.
  return groupId ? <MoreMembers groupId={groupId} /> : <NewGroup />;
}
