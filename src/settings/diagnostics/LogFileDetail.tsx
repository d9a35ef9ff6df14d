/*
 * Shows the entries of one log and narrows them down as the person types. It reads no file: the
 * screen that opens it passes the entries along as route parameters. Filtering keeps their order,
 * so the sender decides that the newest stands first.
 */
import { useMemo, useState } from "react";
import { translateText } from "@/core/texts";
import { Highlights } from "@/ui/chat/text/Highlights";
import { SearchBarComponent } from "@/ui/kit/fields/SearchBarComponent";
import { EmptyState } from "@/ui/kit/frame/EmptyState";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { VirtualList } from "@/ui/kit/rows/VirtualList";
import { useLeave } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { entryTime } from "./deviceLogNames";
import styles from "./diagnostics.module.css";

/** A time in milliseconds and what was noted then. */
type Entry = readonly [time: string, text: string];

/**
 * Merges this route into the shared RouteParams, which gives the screen's params their type by the
 * route's name.
 */
declare module "@/core/navigation" {
  interface RouteParams {
    /** The entries, newest first. */
    LogFileDetail: { fileName: string; logFileData: readonly Entry[] };
  }
}

function matching(entries: readonly Entry[], search: string): readonly Entry[] {
  const wanted = search.toLowerCase();
  // The raw time is searched along with the text, but not the date as shown. "1709" finds an entry
  // of 1709651045000, while "Mar 5" finds it only if its text says so. Case doesn't matter, and an
  // empty search lets every entry through.
  return entries.filter((entry) => entry.join("-->").toLowerCase().includes(wanted));
}

/** One log of the phone's side, newest first, with a search. */
export function LogFileDetail({ params }: ScreenProps<"LogFileDetail">) {
  const { fileName, logFileData } = params;
  const leave = useLeave();
  const [search, setSearch] = useState("");
  // Filtered again only when the entries or the search change, not on other renders.
  const entries = useMemo(() => matching(logFileData, search), [logFileData, search]);

  return (
    <Screen>
      <SettingHeaderComponent title={fileName} onBack={leave} />
      <SearchBarComponent placeholder="Search Log" hideCancel onChangeText={setSearch} />
      <VirtualList
        items={entries}
        keyOf={([time]) => time}
        itemSize={44}
        empty={<EmptyState icon="search" text={translateText("NO_RESULT_FOUND")} />}
        renderItem={([time, text]) => (
          <p className={styles.entry}>
            <time>{entryTime(time)}</time>
            {" => "}
            {search ? <Highlights text={text} searchText={search} /> : text}
          </p>
        )}
      />
    </Screen>
  );
}
