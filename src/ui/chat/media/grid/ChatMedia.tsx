/*
 * Shows a chat's pictures and videos as a grid, and lets a person choose some to erase. Stored
 * messages are read by `useMedia`, spread into tiles and cut into rows for a virtual list.
 * Selection is kept by message id and not by tile, so all pictures of an album are marked
 * together. It also sets the mode: null means that taps open the viewer, while a set, even an
 * empty one, means that taps choose. Erasing itself is left to `eraseMedia`, and its result
 * decides whether the selection ends.
 */
import { useCallback, useEffect, useMemo, useState } from "react";
import { logFailure } from "@/core/debugLog";
import { navigationEmit } from "@/core/navigation";
import { isSocketConnected } from "@/core/state/socket";
import { notesText, translateText } from "@/core/texts";
import { dbService } from "@/db";
import { formatReactionDateTime } from "@/services/texts/timeLabels";
import { attempt } from "@/ui/kit/attempt";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { classNames } from "@/ui/kit/classNames";
import { AnimatedRadioButton } from "@/ui/kit/fields/AnimatedRadioButton";
import { EmptyState } from "@/ui/kit/frame/EmptyState";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { useLongPress } from "@/ui/kit/gestures/useLongPress";
import { Icon } from "@/ui/kit/icons/Icon";
import { VirtualList } from "@/ui/kit/rows/VirtualList";
import { useChatChange } from "@/ui/kit/useChatChange";
import { useBackHandler } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { EMsgTypes } from "@/wire/enums";
import { type MessageRecord, mediaPathsOf } from "@/wire/records/message";
import { openMediaViewer } from "../../bubbles/pictures/openMediaViewer";
import { ChatVideoThumbnail, PhotoThumbnail } from "../../bubbles/pictures/StoredPicture";
import { useIsChatClosed } from "../../session/useIsChatClosed";
import { eraseMedia } from "./eraseMedia";
import styles from "./grid.module.css";

/**
 * Adds the parameters of this route to the shared table of routes. This exists for type checking
 * alone and leaves nothing at run time.
 */
declare module "@/core/navigation" {
  interface RouteParams {
    chatMedia: { chatId: string };
  }
}

/**
 * Tiles in a row. `rowsOf` cuts by this number, and the last row may hold fewer.
 */
const COLUMNS = 4;

/** One picture: an album has a tile for each, which are chosen together. */
interface Tile {
  key: string;
  message: MessageRecord;
  path: string;
  /**
   * The index among the message's own paths, from 0. The viewer gets it to open at this picture.
   */
  place: number;
}

/**
 * Keeps the order of the messages, and within each that of its paths. An album with the id 7 and
 * two pictures gives the keys "7:0" and "7:1", so keys stay distinct although the message is the
 * same. A message without paths gives no tile.
 */
function tilesOf(messages: readonly MessageRecord[]): Tile[] {
  return messages.flatMap((message) =>
    mediaPathsOf(message).map((path, place) => ({
      key: `${message.id}:${place}`,
      message,
      path,
      place,
    })),
  );
}

/**
 * Ten tiles make ceil(10 / 4) = 3 rows, of 4, 4 and 2 tiles. No tiles make no rows, and the list
 * then shows its `empty` element.
 */
function rowsOf(tiles: readonly Tile[]): Tile[][] {
  return Array.from({ length: Math.ceil(tiles.length / COLUMNS) }, (_, row) =>
    tiles.slice(row * COLUMNS, (row + 1) * COLUMNS),
  );
}

/** Newest first, kept current. Read anew once the chat opens: something may have been erased meanwhile. */
function useMedia(chatId: string, isClosed: boolean): readonly MessageRecord[] | null {
  // Null until the first read is through, and again while the chat is closed. An empty array means
  // that a read has ended and there is nothing to show.
  const [media, setMedia] = useState<readonly MessageRecord[] | null>(null);
  const read = useCallback(async () => {
    // Drops what was read before, so that a chat that closes keeps no list behind.
    if (isClosed) return setMedia(null);
    try {
      const stored = await dbService.getMediaMsgs(chatId);
      // Sorts a copy by time as a number, with the largest first.
      setMedia(stored.toSorted((one, other) => Number(other.time) - Number(one.time)));
    } catch (error) {
      logFailure("Reading a chat's media", error);
      // A failed read keeps the list that is already shown. If there was none, an empty one takes
      // the place of null, or the screen would stay blank.
      setMedia((held) => held ?? []);
    }
  }, [chatId, isClosed]);
  // `read` is a new function whenever the chat or its closed state changes, and that is what makes
  // this effect run again.
  useEffect(() => void read(), [read]);
  useChatChange(chatId, read);
  return media;
}

interface TileProps {
  tile: Tile;
  isSelecting: boolean;
  isSelected: boolean;
  onToggle(message: MessageRecord): void;
}

/**
 * A tap does one of two things: during a selection it toggles the message, otherwise it opens the
 * viewer at this picture. A long press toggles in both modes, and so is also a way to begin a
 * selection. `aria-pressed` is left out while nothing is being selected, as the button is then no
 * switch.
 */
function MediaTile({ tile, isSelecting, isSelected, onToggle }: TileProps) {
  const { message, path, place } = tile;
  const isVideo = message.type === EMsgTypes.video;
  const Thumbnail = isVideo ? ChatVideoThumbnail : PhotoThumbnail;
  const longPress = useLongPress(() => onToggle(message));
  return (
    <button
      type="button"
      {...longPress}
      className={classNames(styles.tile, isSelected && styles.selected)}
      aria-label={notesText(
        translateText(isVideo ? "VIDEO" : "PHOTO"),
        formatReactionDateTime(message.time),
      )}
      aria-pressed={isSelecting ? isSelected : undefined}
      onClick={() => (isSelecting ? onToggle(message) : void openMediaViewer(message, place))}
    >
      <Thumbnail path={path} className={styles.picture} />
      {isVideo && <Icon name="Play" size={20} className={styles.play} />}
      {isSelecting && <AnimatedRadioButton isSelected={isSelected} className={styles.mark} />}
    </button>
  );
}

/** The pictures and videos of a chat, of two people or a group. */
export function ChatMedia({ params: { chatId } }: ScreenProps<"chatMedia">) {
  const isClosed = useIsChatClosed(chatId);
  const media = useMedia(chatId, isClosed);
  // A chat may hold tens of thousands of pictures.
  const [selection, setSelection] = useState<ReadonlySet<number> | null>(null);
  // `isClosed` is asked here too: in the render where it turns true, `media` still holds the old
  // list, because the effect that clears it runs later. The memo also keeps the fallback array the
  // same between renders, on which the memos of tiles and rows depend.
  const messages = useMemo(() => (isClosed ? [] : (media ?? [])), [isClosed, media]);
  const tiles = useMemo(() => tilesOf(messages), [messages]);
  const rows = useMemo(() => rowsOf(tiles), [tiles]);
  // Taken from the current messages, so an id whose message has gone meanwhile is not passed on
  // for erasing.
  const selected = messages.filter(({ id }) => selection?.has(id));
  // Counts pictures and not messages: one chosen album of three and one photo show as 4, though
  // `selected` holds 2.
  const count = tiles.filter(({ message }) => selection?.has(message.id)).length;
  // Going back ends a selection first. The result tells whether there was one to end.
  useBackHandler(() => {
    setSelection(null);
    return selection !== null;
  });

  function toggle({ id }: MessageRecord): void {
    // A copy, since React would not draw again for the same set changed in place. From null it
    // starts empty, which is how the first long press opens a selection.
    const next = new Set(selection);
    // `delete` returns false for an id that was not in the set, and only then is it added.
    if (!next.delete(id)) next.add(id);
    setSelection(next);
  }

  const areAllSelected = selected.length === messages.length;
  // With all chosen, this empties the set but doesn't make it null, so the selection mode stays
  // on.
  const toggleAll = () => setSelection(new Set(areAllSelected ? [] : messages.map(({ id }) => id)));

  async function erase(): Promise<void> {
    await attempt("Erasing media", async () => {
      // After a cancelled question the choice stays as it was, for another try.
      if (await eraseMedia(chatId, selected)) setSelection(null);
    });
  }

  // The list waits for the first read, so "no media" doesn't flash up before it. A closed chat
  // doesn't wait, as its `media` is null for good.
  return (
    <Screen>
      <SettingHeaderComponent
        title={translateText("MEDIA")}
        onBack={() => navigationEmit({ type: "goback" })}
        selectionMode={selection !== null}
        onCancelSelection={() => setSelection(null)}
        onSelectAll={toggleAll}
        areAllSelected={areAllSelected}
        {...(messages.length > 0 && { onSelectPress: () => setSelection(new Set()) })}
      />
      {(media || isClosed) && (
        <VirtualList
          items={rows}
          itemSize={100}
          keyOf={(row) => row[0]?.key ?? ""}
          renderItem={(row) => (
            <div className={styles.row}>
              {row.map((tile) => (
                <MediaTile
                  key={tile.key}
                  tile={tile}
                  isSelecting={selection !== null}
                  isSelected={selection?.has(tile.message.id) ?? false}
                  onToggle={toggle}
                />
              ))}
            </div>
          )}
          empty={
            isClosed ? (
              <EmptyState
                icon="offlineLockG"
                text={translateText(
                  isSocketConnected() ? "CONV_BLOCKED_TITLE" : "THIS_CONVO_CANNOT_BE_ACCESSED",
                )}
              />
            ) : (
              <EmptyState icon="Media" text={translateText("NO_MEDIA_FOUND")} />
            )
          }
        />
      )}
      {selection && (
        <footer className={styles.footer}>
          <p role="status">{translateText("COUNT_SELECTED", count)}</p>
          <TextButton className={styles.erase} disabled={selected.length === 0} onClick={erase}>
            {translateText("ERASE")}
          </TextButton>
        </footer>
      )}
    </Screen>
  );
}
