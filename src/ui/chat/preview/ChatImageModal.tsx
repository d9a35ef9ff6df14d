/*
 * Lets a person look through chosen photos, crop, remove or add some, write a caption for each and
 * send them. The entries are the shared state: the pager, the strip and the caption field all work
 * on the one at the active index. Sending fixes the choices, finishes the photos and hands the
 * result to the caller's send, unless the chat was erased meanwhile. The captions joined together
 * serve the question on leaving and the kept caption.
 */
import { useState } from "react";
import { currentUserNumber } from "@/core/account";
import { unlessErased, watchErasures } from "@/core/erasedSince";
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { processing } from "@/services/pickers/choose";
import { cropImageonEdit, type Photo, readPhotos } from "@/services/pickers/photos";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { Pager } from "@/ui/kit/frame/Pager";
import { takingAway } from "@/ui/kit/gestures/doubleTap";
import { useFilled } from "@/ui/shell/navigation/useUnsaved";
import { ChatImageModalItem } from "./ChatImageModalItem";
import { type CaptionedPhoto, finishPhotos } from "./finishPhotos";
import { useKeptCaption } from "./keptCaption";
import { PreviewFrame } from "./PreviewFrame";
import styles from "./preview.module.css";
import { outcomeOf } from "./sendChoices";
import { ThumbnailStrip } from "./ThumbnailStrip";
import { useSendChoices } from "./useSendChoices";
import { useSendOnce } from "./useSendOnce";

/**
 * The id stays the same through a crop or a new caption, so it serves as the React key and finds
 * the entry again after a wait.
 */
type Entry = CaptionedPhoto & { id: string };

const entryOf = (photo: Photo): Entry => ({ photo, text: "", id: crypto.randomUUID() });

export function ChatImageModal(props: PropsOfModal<"ChatImageModal">) {
  const { to, bubbleDuration, allowDownload, caption = "", chatId, addMore, send } = props;
  const close = props.callback;
  const [entries, setEntries] = useState(() =>
    // The last photo is the one that is shown first.
    props.image.map((photo, place, { length }) =>
      place === length - 1 ? { ...entryOf(photo), text: caption } : entryOf(photo),
    ),
  );
  // Starts at the end: of three photos, index 2 is shown, the one that was given the caption.
  const [chosenIndex, setActiveImageIndex] = useState(entries.length - 1);
  const sendOnce = useSendOnce(close);
  // Empty captions drop out before joining, so "a", "" and "b" become two lines without a gap.
  const words = entries
    .map(({ text }) => text)
    .filter(Boolean)
    .join("\n");
  // Asks before leaving only if there are words and they differ from the caption that was handed
  // in.
  const leave = useFilled("ChatImageModal", {
    isChanged: true,
    asks: words !== "" && words !== caption,
    leave: () => close(),
  });
  const noteMessage = useKeptCaption(chatId, words);
  // The chosen index may point past the end after a removal: with index 2 of three photos and one
  // removed, the smaller of 2 and 1 shows the new last one.
  const activeImageIndex = Math.min(chosenIndex, entries.length - 1);
  const active = entries[activeImageIndex];
  const medium = entries.length > 1 ? "PHOTOS" : "PHOTO";
  const choosing = useSendChoices({ to, bubbleDuration, allowDownload, medium });
  // Must stay below the hooks, which have to run in the same number on each render.
  if (!active) return null;

  // Goes by the id from the render that started the change and by the latest list. A crop that
  // ends after a swipe still reaches its own photo, and changes nothing if that photo has been
  // removed.
  const changeActive = (change: Partial<CaptionedPhoto>) =>
    setEntries((all) => all.map((one) => (one.id === active.id ? { ...one, ...change } : one)));

  async function crop(photo: Photo): Promise<void> {
    // Without a cropped picture the list below is empty, read is undefined and the entry stays as
    // it was.
    const cropped = await cropImageonEdit(photo);
    const [read] = (cropped && (await readPhotos([cropped.file]))) ?? [];
    if (read) changeActive({ photo: read });
  }

  function remove(): void {
    // Removing the only photo closes the preview, and without the question that leave may ask.
    if (entries.length === 1) close();
    else setEntries(entries.filter((entry) => entry !== active));
  }

  async function add(): Promise<void> {
    // The caller gets the photos already here. No addMore, or no photos from it, leaves everything
    // as it is.
    const more = await addMore?.(entries.map(({ photo }) => photo));
    if (!more?.length) return;
    setEntries((all) => [...all, ...more.map(entryOf)]);
    // Shows the last of the new ones: 2 entries and 3 added give index 4.
    setActiveImageIndex(entries.length + more.length - 1);
  }

  function sendNow() {
    // Read before any waiting, so a later change to the options can't alter what is being sent.
    const choices = outcomeOf(choosing.choices);
    // The watch has to begin before the photos are finished, or an erasure during that wait would
    // go unnoticed.
    const isErased = watchErasures(currentUserNumber(), chatId);
    return processing(medium === "PHOTO" ? "photo" : "photos", async () => {
      const result = { ...choices, ...(await finishPhotos(entries, choices)) };
      // The photos go with their chat.
      const isStored = await unlessErased(isErased, async () =>
        Boolean(await send(result, noteMessage)),
      );
      // Only a strict false, as from a send that returned nothing truthy, withholds the result;
      // any other value passes it on.
      return isStored === false ? undefined : result;
    });
  }

  return (
    <PreviewFrame
      choosing={choosing}
      caption={active.text}
      onCaptionChange={(text) => changeActive({ text })}
      onSend={() => void sendOnce(sendNow)}
      onClose={leave}
      tools={
        <>
          <IconButton
            name="crop"
            label={translateText("CROP_PHOTO")}
            onClick={() => void crop(active.photo)}
          />
          <IconButton
            name="Delete-01"
            label={translateText("REMOVE_PHOTO")}
            onClick={takingAway(remove)}
          />
        </>
      }
      strip={
        entries.length > 1 && (
          <ThumbnailStrip
            images={entries.map(({ id, photo }) => ({ id, file: photo.compressed.file }))}
            activeImageIndex={activeImageIndex}
            setActiveImageIndex={setActiveImageIndex}
          />
        )
      }
      lead={
        addMore && (
          <IconButton
            name="Multiple-Images-01"
            label={translateText("ADD_PHOTOS")}
            onClick={() => void add()}
          />
        )
      }
    >
      <Pager page={activeImageIndex} onPageChange={setActiveImageIndex} className={styles.pager}>
        {entries.map(({ id, photo }, place) => (
          <div key={id} className={styles.page}>
            {/* The neighbours too: they follow the finger in. */}
            {Math.abs(place - activeImageIndex) <= 1 && (
              <ChatImageModalItem
                file={photo.compressed.file}
                label={translateText("PHOTO_OF_PHOTOS", place + 1, entries.length)}
                isActive={place === activeImageIndex}
              />
            )}
          </div>
        ))}
      </Pager>
    </PreviewFrame>
  );
}
