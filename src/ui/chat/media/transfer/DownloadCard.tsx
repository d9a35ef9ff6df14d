import { isSpecialNumber } from "@/core/helpers/people";
import { type TextKey, translateText } from "@/core/texts";
import { mediaStateOf } from "@/messaging/media";
import { Icon, type IconName } from "@/ui/kit/icons/Icon";
import { isOneToOne } from "@/wire/chatId";
import { EMsgTypes } from "@/wire/enums";
import type { MessageRecord } from "@/wire/records/message";
import { ProgressRing } from "./ProgressRing";
import styles from "./transfer.module.css";
import type { Download } from "./useDownload";

const KINDS = new Map<string, readonly [TextKey, IconName]>([
  [EMsgTypes.image, ["IMAGE_DOWNLOAD", "ImageMessage"]],
  [EMsgTypes.video, ["VIDEO_DOWNLOAD", "VideoMessage"]],
]);

/** Fills the place of a picture, a video or an album that isn't on the phone yet. */
export function DownloadCard({
  message,
  download,
}: {
  message: MessageRecord;
  download: Download;
}) {
  const [title, icon] = KINDS.get(message.type) ?? ["MEDIA_DOWNLOAD", "Multiple-Images-01"];
  const isOfficial = isSpecialNumber(message.user);
  // An official account's file comes by itself. Only a download that has failed leaves something to
  // do.
  const isBusy = download.isBusy || (isOfficial && mediaStateOf(message) !== "failed");
  // Only a pair's file is closed to everybody else: the server holds a group's key too.
  const isForTwo = !isOfficial && isOneToOne(message.conversationId);
  const status = translateText(isBusy ? "DOWNLOADING" : download.status);
  return (
    <button
      type="button"
      aria-label={`${translateText(title)}. ${status}`}
      aria-disabled={isBusy}
      data-testid="tapToDownload"
      className={styles.card}
      onClick={isBusy ? undefined : download.start}
    >
      <span className={styles.badge}>
        {isBusy ? <ProgressRing percent={download.percent} label={status} /> : <Icon name={icon} />}
      </span>
      <b>{isBusy ? `${status}…` : status}</b>
      {isForTwo && (
        <small>
          <Icon name="lock-closed" size={10} />
          {translateText("END_TO_END_ENCRYPTED")}
        </small>
      )}
    </button>
  );
}
