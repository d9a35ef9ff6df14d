/*
 * Puts the call log on screen, with its tabs, search, selection and first-time introduction. Calls
 * come from useCallLogs(), are narrowed by the typed text, and reach the list as `shown`; the
 * selection lives in useSelection() and is passed to the rows and the edit bar. Search and
 * selection both belong to the list of one tab, so changing the tab ends them. While the app
 * conceals its content, the list is empty and neither the search field nor the Edit button is
 * drawn.
 */
import { useEffect, useRef, useState } from "react";
import { openNumberPad } from "@/contacts/add/ways";
import { useIsConcealing } from "@/core/appLock";
import { EListners } from "@/core/channels";
import { ECallLogsType } from "@/core/store";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { showProfile } from "@/services/contacts/showProfile";
import { OnBoardingComponent } from "@/ui/home/onboarding/OnBoardingComponent";
import { useOnboarding } from "@/ui/home/onboarding/useOnboarding";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { MessageListFilters } from "@/ui/kit/fields/MessageListFilters";
import { SearchBarComponent, type SearchBarHandle } from "@/ui/kit/fields/SearchBarComponent";
import { EmptyState } from "@/ui/kit/frame/EmptyState";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { isMotionWelcome } from "@/ui/kit/motion";
import { VirtualList, type VirtualListHandle } from "@/ui/kit/rows/VirtualList";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { showTab } from "@/ui/shell/navigation/navigator";
import { useBackHandler, useIsFocused, useLeave } from "@/ui/shell/navigation/place";
import { useTabBar } from "@/ui/shell/tabs/useTabBar";
import type { CallLogRecord } from "@/wire/records/callLog";
import { CallLogItem } from "./CallLogItem";
import { callLineOf, findCalls } from "./callLines";
import { EditBar } from "./EditBar";
import { useCallLogs } from "./useCallLogs";
import { useSelection } from "./useSelection";

const openContacts = () => showTab("friendsNRequests");

/**
 * The number is passed beside the friend, who may be missing for a stranger. Standing outside the
 * component, this stays the same function on each render, which the memoized rows rely on.
 */
function showDetail(call: CallLogRecord): void {
  const { number } = callLineOf(call);
  const otherUser = dbService.getFriendInPreferences(number);
  showProfile({ otherUser, otherUserNumber: number, callLog: call });
}

/**
 * The search is asked about first: with text typed, an empty list means no match, even on the
 * missed tab.
 */
function NoCalls({ isSearching, isMissedTab }: { isSearching: boolean; isMissedTab: boolean }) {
  if (isSearching) return <EmptyState icon="search" text={translateText("NOTHING_FOUND")} />;
  if (isMissedTab) return <EmptyState icon="Call" text={translateText("NO_MISSED_CALLS")} />;
  return (
    <EmptyState icon="Call" text={translateText("CALL_FAMILY_FRIENDS_TEXT")}>
      <AppButton iconName="newCallIcon" onClick={openContacts}>
        {translateText("MAKE_A_CALL")}
      </AppButton>
    </EmptyState>
  );
}

/**
 * The texts are keys, translated on each render, so these constants hold no words of one language.
 */
const TABS = [
  {
    key: ECallLogsType.ALL_CALLS,
    text: "ALL_CALLS",
    unfilledIcon: "CallBottom",
    filledIcon: "CallSelected",
  },
  {
    key: ECallLogsType.MISSED_CALLS,
    text: "MISSED_CALLS",
    unfilledIcon: "phone-missed",
    filledIcon: "phone-missed",
  },
] as const;

/** The Calls tab. */
export function CalllLogs() {
  // `selected` is undefined outside editing and an empty selection right after Edit is tapped, so
  // the two must not be confused.
  const { selected, isWhole, toggle, select: selectCalls, end } = useSelection();
  const [typed, setTyped] = useState("");
  const searchBar = useRef<SearchBarHandle>(null);
  // The field keeps its own text, so it has to be reset along with the state.
  function endSearch(): void {
    setTyped("");
    searchBar.current?.resetSearchValue();
  }
  // The hook calls this before it switches, also when it turns to the missed calls by itself.
  const { calls, isLoading, isMissedTab, select } = useCallLogs(() => {
    endSearch();
    end();
  });
  const isEditing = selected !== undefined;
  // Being whole isn't enough: a call that arrives after "select all" isn't in the selection, and
  // then the edit bar must not delete the entire tab.
  const areAllSelected = isEditing && isWhole && calls.every(({ logId }) => selected.has(logId));
  const isConcealing = useIsConcealing();
  const shown = isConcealing ? [] : findCalls(calls, typed);
  const hasCalls = !isConcealing && calls.length > 0;
  // The length is checked because every() is true for an empty list, so a search without a match
  // would count as fully selected.
  const areFoundSelected = shown.length > 0 && shown.every(({ logId }) => selected?.has(logId));
  // With a search, the header's button is about the found calls only. If 2 of 10 calls match and
  // both are selected, the button takes them back, while areAllSelected stays false and Delete
  // removes just those 2.
  const isTakingBack = typed ? areFoundSelected : areAllSelected;
  const list = useRef<VirtualListHandle>(null);
  const isFocused = useIsFocused();
  useLocalEvent(EListners.tabPress, (tab) => {
    // Other tabs are ignored, as is a press while this screen lacks the focus.
    if (tab === "callLogs" && isFocused)
      list.current?.scrollToIndex(0, { smooth: isMotionWelcome() });
  });
  useTabBar({ hidden: isEditing });
  const leave = useLeave();
  const { showOnboarding, markDone, markTabDone } = useOnboarding("calls");
  useEffect(() => {
    // Somebody who has calls needs no introduction to them, so it is marked done.
    if (hasCalls) markTabDone();
  }, [hasCalls, markTabDone]);
  // Goes back one step at a time: the first press ends the selection and leaves the search, the
  // next clears the search. The answer uses the values of this render, so it is still true after
  // end() has run, and false only when there was nothing to undo.
  useBackHandler(() => {
    if (isEditing) end();
    else endSearch();
    return isEditing || typed !== "";
  });

  // "Select all" passes `!typed` as its second argument, so a selection made during a search never
  // counts as the whole tab.
  return (
    <Screen data-testid="callLogs">
      <SettingHeaderComponent
        title={translateText("CALLS")}
        selectionMode={isEditing}
        onCancelSelection={end}
        onSelectAll={() => (isTakingBack ? selectCalls([]) : selectCalls(shown, !typed))}
        areAllSelected={isTakingBack}
        onBack={leave}
        left={
          !leave &&
          hasCalls && (
            <TextButton onClick={() => selectCalls([])}>{translateText("EDIT")}</TextButton>
          )
        }
      >
        <IconButton name="newCallIcon" label={translateText("NEW_CALL")} onClick={openContacts} />
        <IconButton name="keypad2" label={translateText("FIND_BY_QUON")} onClick={openNumberPad} />
      </SettingHeaderComponent>
      {hasCalls && (
        <SearchBarComponent
          ref={searchBar}
          placeholder={translateText("YARVO_NUMBER_NAME")}
          onChangeText={setTyped}
        />
      )}
      {/* Not the page without calls, before it is known that there are none. */}
      {!isLoading &&
        (showOnboarding && !hasCalls ? (
          <OnBoardingComponent hideHeader onDone={markDone} />
        ) : (
          <>
            <MessageListFilters
              from="forwardMedia"
              tabs={TABS.map(({ text, ...tab }) => ({ ...tab, label: translateText(text) }))}
              selected={isMissedTab ? ECallLogsType.MISSED_CALLS : ECallLogsType.ALL_CALLS}
              onTabSelect={select}
            />
            <VirtualList
              ref={list}
              data-testid="callListComponent_FlatList_1"
              items={shown}
              keyOf={({ logId }) => logId}
              renderItem={(call) => (
                <CallLogItem
                  item={call}
                  isEditing={isEditing}
                  isSelected={selected?.has(call.logId) ?? false}
                  onToggle={toggle}
                  showDetail={showDetail}
                />
              )}
              empty={<NoCalls isSearching={typed !== ""} isMissedTab={isMissedTab} />}
            />
          </>
        ))}
      {isEditing && (
        <EditBar
          selected={selected}
          areAllSelected={areAllSelected}
          isMissedTab={isMissedTab}
          onErased={end}
        />
      )}
    </Screen>
  );
}
