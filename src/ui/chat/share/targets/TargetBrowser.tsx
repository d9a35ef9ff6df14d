/*
 * Loads the directory, turns it into an offer through the caller's `offerOf`, and shows that offer
 * as a searchable list, with tabs or headings. `TargetBrowser` owns the loading state and mounts
 * `OfferLists` once a directory is there; `OfferLists` owns the search text and the chosen tab.
 * Each row is drawn by the caller's `renderTarget`, so selection stays outside.
 */
import { type ReactNode, useEffect, useState } from "react";
import { logFailure } from "@/core/debugLog";
import { type TextKey, translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { MessageListFilters } from "@/ui/kit/fields/MessageListFilters";
import { SearchBarComponent } from "@/ui/kit/fields/SearchBarComponent";
import { EmptyState } from "@/ui/kit/frame/EmptyState";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import { VirtualList } from "@/ui/kit/rows/VirtualList";
import styles from "../share.module.css";
import { type Directory, fetchDetails } from "./directory";
import { EForwardMediaFilterTabs, type Offer, type Section, searchOffer } from "./offers";
import type { Target } from "./target";

/**
 * Key, label and icon stem of each tab, in display order. The stem gets "UnFilled" or "Filled"
 * appended, so both icons must exist under it.
 */
const TABS = [
  [EForwardMediaFilterTabs.RecentsChats, "RECENTS_CHATS", "HomeMessage"],
  [EForwardMediaFilterTabs.AllContacts, "ALL_CONTACTS", "contacts"],
  [EForwardMediaFilterTabs.Groups, "GROUPS", "HomeGroups"],
  [EForwardMediaFilterTabs.Favorites, "FAVORITE", "favorite"],
] as const;

type Line = { key: string } & ({ heading: TextKey } | { target: Target });

/** One target may stand in several sections. */
function linesOf([heading, targets]: Section): Line[] {
  // The heading is part of the key because keys must be unique in the whole list: chat "a" among
  // recents and favorites becomes "RECENT_CHATS:a" and "FAVORITE:a".
  const rows = targets.map((target) => ({ key: `${heading}:${target.chatId}`, target }));
  // A section without targets loses its heading too. If that leaves no lines at all, the list is
  // empty and `VirtualList` can show its `empty` element.
  return heading && rows.length > 0 ? [{ key: heading, heading }, ...rows] : rows;
}

interface ListProps {
  placeholder: TextKey;
  renderTarget(target: Target): ReactNode;
}

function OfferLists({ offer, placeholder, renderTarget }: ListProps & { offer: Offer }) {
  const [search, setSearch] = useState("");
  // Read on the first render only, so a later offer doesn't move the person off the tab he chose.
  // An offer with sections ignores the value, apart from its constant share in the list's key.
  const [tab, setTab] = useState("tabs" in offer ? offer.firstTab : "RecentsChats");
  const browsed: Section[] = "tabs" in offer ? [[null, offer.tabs[tab]]] : offer.sections;
  // A search replaces both tabs and sections by one list without a heading, drawn from all of
  // `searchable` and not just from the open tab. Clearing the text brings back the same tab.
  const sections: Section[] = search ? [[null, searchOffer(offer, search)]] : browsed;

  return (
    <>
      {offer.searchable.length > 0 && (
        <SearchBarComponent
          hideCancel
          placeholder={translateText(placeholder)}
          onChangeText={setSearch}
        />
      )}
      {"tabs" in offer && !search && (
        <MessageListFilters
          from="forwardMedia"
          selected={tab}
          onTabSelect={setTab}
          tabs={TABS.map(([key, label, icon]) => ({
            key,
            label: translateText(label),
            unfilledIcon: `${icon}UnFilled` as const,
            filledIcon: `${icon}Filled` as const,
          }))}
        />
      )}
      <VirtualList
        // Another list starts at its top.
        key={`${tab}:${search}`}
        items={sections.flatMap(linesOf)}
        keyOf={({ key }) => key}
        renderItem={(line) =>
          "heading" in line ? (
            <h2 className={styles.heading}>{translateText(line.heading)}</h2>
          ) : (
            renderTarget(line.target)
          )
        }
        empty={
          <EmptyState
            icon="Contacts"
            text={translateText(search ? "NOTHING_FOUND" : "SHARE_NOBODY_HERE")}
          />
        }
      />
    </>
  );
}

interface BrowserProps extends ListProps {
  offerOf(directory: Directory): Offer;
}

/** The search, tabs and lists of a picker. It reads the directory once, when it is first drawn. */
export function TargetBrowser({ offerOf, ...list }: BrowserProps) {
  // Also the switch for reading: setting it to "loading" starts a fetch, which ends in a directory
  // or in "failed".
  const [directory, setDirectory] = useState<Directory | "loading" | "failed">("loading");
  const isLoading = directory === "loading";
  // Runs again when `isLoading` changes. The retry button relies on this: it sets "loading" and
  // the effect fetches anew, whereas after a result the early return stops it.
  useEffect(() => {
    if (!isLoading) return;
    fetchDetails().then(setDirectory, (error: unknown) => {
      logFailure("Reading whom to share with", error);
      setDirectory("failed");
    });
  }, [isLoading]);

  if (isLoading) return <ActivityIndicator className={styles.loading} />;
  if (directory === "failed") {
    return (
      <EmptyState icon="Contacts" text={translateText("SHARE_LOAD_FAILED")}>
        <AppButton variant="soft" compact onClick={() => setDirectory("loading")}>
          {translateText("TRY_AGAIN")}
        </AppButton>
      </EmptyState>
    );
  }
  return <OfferLists offer={offerOf(directory)} {...list} />;
}
