/*
 * Shows one document full screen, either to read it or, when `sending` is given, to confirm it
 * before it goes out. The file is first turned into a `Shown` value, whose `body` picks the view:
 * loading, text, PDF, sound, or a card with the reason why there is no preview. A PDF that fails
 * later replaces that value with such a reason itself. Leaving, cancelling a password prompt and
 * the loss of the stored file all end in the same `callBack`.
 */
import { useEffect, useEffectEvent, useState } from "react";
import { logFailure } from "@/core/debugLog";
import { inMegabytes } from "@/core/helpers/files";
import { mediaUrlOf } from "@/core/media/objectUrls";
import type { PropsOfModal } from "@/core/modals";
import { countText, type TextKey, translateText } from "@/core/texts";
import { device } from "@/device";
import { saveDocumentToDevice } from "@/services/files/saving";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { classNames } from "@/ui/kit/classNames";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { useSpared } from "@/ui/shell/modals/filled";
import { useSendOnce } from "../../preview/useSendOnce";
import { AudioPlayer } from "../voice/AudioPlayer";
import { KindCard, Loading } from "./cards";
import { AUDIO, type FileKind, kindOf } from "./kinds";
import { PdfView } from "./pdf/PdfView";
import { SendBar } from "./SendBar";
import { readTextPreview, type TextPreview } from "./textPreview";
import styles from "./viewer.module.css";

/**
 * The `body` decides which other fields exist, so a view can't be drawn without its file, text or
 * reason.
 */
type Shown =
  | { body: "loading" }
  | { body: "pdf" | "audio"; file: Blob }
  | ({ body: "text" } & TextPreview)
  | { body: "none"; reason: TextKey };

/**
 * Compared by identity further down: the save button is left out for this very object, as there is
 * no file to save. A copy with the same fields would bring the button back.
 */
const MISSING: Shown = { body: "none", reason: "FILE_NOT_ON_PHONE" };

/**
 * Works from the cheapest question to the dearest: whether the file is there, whether its kind can
 * be shown, and only then its bytes.
 */
async function initializeDocument(source: string | Blob, { body }: FileKind): Promise<Shown> {
  const isStored = typeof source === "string";
  // An empty path is what `openDocumentViewer` passes for a file that isn't ready, so it counts as
  // missing without asking the device. A picked Blob skips this check.
  if (isStored && !(source && (await device.files.exists(source)))) return MISSING;
  // Comes after the check above, so an absent .docx is reported as absent, and before the read, so
  // a file that can't be shown isn't loaded for nothing.
  if (body === "none") return { body, reason: "FILE_TYPE_NO_PREVIEW" };
  const file = isStored ? await device.files.read(source) : source;
  if (body !== "text") return { body, file };
  const preview = await readTextPreview(file);
  // No preview means the text is over the size limit. An empty file still gives a preview object,
  // with empty text, and is shown as such.
  return preview ? { body, ...preview } : { body: "none", reason: "FILE_TOO_LARGE_TO_PREVIEW" };
}

/** A message's file goes when the message is erased or has run out. */
function useWhenGone(path: string | undefined, onGone: () => void): void {
  // Lets the subscription call the latest `onGone` without subscribing again on each render.
  const tell = useEffectEvent(onGone);
  useEffect(() => {
    const file = mediaUrlOf(path);
    // Only the step from ready to missing counts. A document that was missing from the start keeps
    // its page open, with the reason on it.
    let wasHere = false;
    const stop = file.subscribe(() => {
      if (wasHere && file.get().status === "missing") tell();
      wasHere = file.get().status === "ready";
    });
    // Takes the state at the start, since a file that is ready already may send no update before
    // the one that says it has gone.
    wasHere = file.get().status === "ready";
    return stop;
  }, [path]);
}

function TextView({ text, isCut }: TextPreview) {
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
    <div tabIndex={0} className={styles.paper}>
      <pre dir="auto" className="selectable">
        {text}
      </pre>
      {isCut && <p className={styles.note}>{translateText("PREVIEW_SHOWING_BEGINNING_ONLY")}</p>}
    </div>
  );
}

/** One file, to read or to confirm before it is sent. */
export function DocumentModal(props: PropsOfModal<"DocumentModal">) {
  const { file, fileName, fileType, sending, canSave, callBack } = props;
  // Set only for a stored file. A picked Blob has no path, so it can be neither watched, saved nor
  // played from here.
  const path = typeof file === "string" ? file : undefined;
  // A voice note is shown as sound whatever its ending. The kinds are constants of their module,
  // so the effect below can depend on `kind`; an object made anew on each render would read the
  // file again each time.
  const kind = sending?.isVoiceNote ? AUDIO : kindOf(fileType);
  const [shown, setShown] = useState<Shown>({ body: "loading" });
  // While a PDF asks for its password the send bar is hidden by a style and not unmounted, so a
  // download choice already made there is kept.
  const [isAskingPassword, setAskingPassword] = useState(false);
  const close = () => callBack();
  const sendOnce = useSendOnce(close);
  useWhenGone(path, close);
  useSpared("DocumentModal", sending !== undefined);

  useEffect(() => {
    // The second argument handles a failed read, so `shown` leaves the loading state either way.
    initializeDocument(file, kind).then(setShown, (error: unknown) => {
      logFailure("Reading a document", error);
      setShown({ body: "none", reason: "FILE_UNREADABLE" });
    });
  }, [file, kind]);

  return (
    <Screen background="plain" className={styles.viewer}>
      <SettingHeaderComponent
        title={fileName || translateText(sending?.isVoiceNote ? "VOICE_MESSAGE" : "DOCUMENT")}
        restrictHeadingInOneLine
        onBack={close}
      />
      {shown.body === "loading" && <Loading />}
      {shown.body === "text" && <TextView {...shown} />}
      {shown.body === "pdf" && (
        <PdfView
          file={shown.file}
          onAskingPassword={setAskingPassword}
          onFailure={(reason) => setShown({ body: "none", reason })}
          onCancel={close}
        />
      )}
      {shown.body === "audio" && (
        <KindCard kind={kind} title="AUDIO_FILE">
          <p dir="auto">{fileName}</p>
          <p>{countText(Number(inMegabytes(shown.file.size)))} MB</p>
          {/* Whoever mustn't save it has no other way to hear it. */}
          {!sending && (
            <div className={styles.player}>
              <AudioPlayer path={path} seconds={0} />
            </div>
          )}
        </KindCard>
      )}
      {shown.body === "none" && (
        <KindCard kind={kind} title="PREVIEW_NOT_AVAILABLE">
          <p>{translateText(shown.reason)}</p>
          {canSave && path && shown !== MISSING && (
            <AppButton
              iconName="Save-01"
              compact
              onClick={() => saveDocumentToDevice(path, fileName || undefined)}
            >
              {translateText("SAVE")}
            </AppButton>
          )}
        </KindCard>
      )}
      {sending && (
        <div className={classNames(styles.sending, isAskingPassword && styles.hidden)}>
          <SendBar {...sending} onSend={(choice) => void sendOnce(() => sending.send(choice))} />
        </div>
      )}
    </Screen>
  );
}
