/*
 * Draws a quoted message in short, with a layout chosen by its type. Text is cut and folded into a
 * few lines, and an album becomes a strip of thumbnails; the other kinds end in the same row of a
 * sign, a title and sometimes a detail. Pictures, videos and albums show thumbnails only once
 * their media state is "ready", and an icon until then. Whether the message may be shown at all is
 * settled before: RepliedMessageComponent draws this only when absenceOf has given no reason
 * against it.
 */
import { type ReactNode, useMemo } from "react";
import { wordsOf } from "@/core/helpers/content";
import { translateText } from "@/core/texts";
import { mediaStateOf } from "@/messaging/media";
import { FirstCharComponent, GroupAvatar } from "@/ui/kit/avatar/Avatar";
import { classNames } from "@/ui/kit/classNames";
import { Icon, type IconName } from "@/ui/kit/icons/Icon";
import { EMsgTypes } from "@/wire/enums";
import { textFrom } from "@/wire/fields";
import { hasTrait } from "@/wire/messageTypes";
import { formatNumber } from "@/wire/numbers";
import { type MessageRecord, mediaPathsOf, visualContentOf } from "@/wire/records/message";
import { StickerMessageInnerComponent } from "../../stickers/StickerMessageInnerComponent";
import { TextInnerComponent } from "../../text/TextInnerComponent";
import { nameOf } from "../people/names";
import { sharedContactOf } from "../people/sharedContact";
import { sharedGroupOf } from "../people/sharedGroup";
import { useKnownPerson } from "../people/usePerson";
import { ChatVideoThumbnail, PhotoThumbnail } from "../pictures/StoredPicture";
import styles from "./quote.module.css";
import { beginningOf, inLines, isReceivedViewOnce } from "./quoteRules";

/**
 * An album of 4 shows all its pictures; one of 7 shows the first 4 and then a tile that says +3.
 */
const MOST_THUMBNAILS = 4;
const AVATAR = 34;

interface BodyProps {
  message: MessageRecord;
  /**
   * Only text heeds it; the other types have a layout of their own.
   */
  lines: number;
}

/**
 * The detail is cut here, to the first 1000 characters, so a caller may hand over a long caption
 * whole. An empty detail leaves out the second line just as a missing one does.
 */
function Summary({ sign, title, detail }: { sign: ReactNode; title: string; detail?: string }) {
  return (
    <span className={styles.summary}>
      {sign}
      <span className="grow">
        <span className="one-line">{title}</span>
        {detail && <small className="one-line">{beginningOf(detail)}</small>}
      </span>
    </span>
  );
}

function Tile({ icon }: { icon: IconName }) {
  return <Icon name={icon} className={styles.tile} />;
}

/**
 * The words are cut before their line breaks are folded, so the search for breaks runs over 1000
 * characters at most, however long the message is. With one line, "One", an empty line and "two"
 * become "One two"; with three they become two lines with nothing between them.
 */
function QuotedText({ message, lines }: BodyProps) {
  // The names in it are read from the message itself.
  const short = useMemo(() => ({ ...message, content: beginningOf(wordsOf(message)) }), [message]);
  return (
    <TextInnerComponent
      message={short}
      content={inLines(short.content, lines)}
      maxNoOfLines={lines}
      isRepliedMsg
    />
  );
}

/** A picture or a video, with its caption if it has one. */
function Visual({ message }: { message: MessageRecord }) {
  const { path, text } = visualContentOf(message.content);
  const isVideo = message.type === EMsgTypes.video;
  const title = translateText(isVideo ? "VIDEO" : "PHOTO");
  const icon = isVideo ? "Video-01" : "Image-01";
  // While the file isn't ready the caption is left out together with the thumbnail, and the row
  // has only the icon and the kind.
  if (mediaStateOf(message) !== "ready")
    return <Summary sign={<Tile icon={icon} />} title={title} />;

  const Picture = isVideo ? ChatVideoThumbnail : PhotoThumbnail;
  const sign = (
    <span className={styles.thumbnail}>
      <Icon name={icon} size={20} />
      <Picture path={path} />
    </span>
  );
  return <Summary sign={sign} title={title} detail={text} />;
}

/**
 * Readiness is asked for the album as a whole: until it is "ready" no thumbnail is drawn. The
 * paths serve as keys too, so the first four have to differ from each other.
 */
function Album({ message }: { message: MessageRecord }) {
  const title = translateText("PHOTOS");
  const paths = mediaPathsOf(message);
  if (mediaStateOf(message) !== "ready") {
    return <Summary sign={<Tile icon="Multiple-Images-01" />} title={title} />;
  }
  // With the role of an image, the strip is read out as one picture named by its label, and
  // neither the thumbnails nor the number at the end are announced one by one.
  return (
    <span
      role="img"
      aria-label={title}
      className={classNames(styles.pictures, paths.length > MOST_THUMBNAILS && styles.many)}
    >
      {paths.slice(0, MOST_THUMBNAILS).map((path) => (
        <span key={path} className={styles.thumbnail}>
          <PhotoThumbnail path={path} />
        </span>
      ))}
      {paths.length > MOST_THUMBNAILS && (
        <span className={styles.thumbnail}>+{paths.length - MOST_THUMBNAILS}</span>
      )}
    </span>
  );
}

/**
 * Draws no thumbnail, before or after the opening, since a quote would otherwise give away what
 * may be seen once. Until it is opened the icon tells a video from a photo; afterwards both share
 * one icon, and the title still names the kind.
 */
function ViewOnce({ message }: { message: MessageRecord }) {
  const isVideo = message.type === EMsgTypes.video;
  const title = translateText(isVideo ? "VIDEO" : "PHOTO");
  if (message.metaData.viewOnceViewed) {
    return (
      <Summary sign={<Tile icon="ViewOnce" />} title={title} detail={translateText("OPENED")} />
    );
  }
  return <Summary sign={<Tile icon={isVideo ? "VideoMessage" : "ImageMessage"} />} title={title} />;
}

function Sticker({ message }: { message: MessageRecord }) {
  const sign = (
    <span className={styles.sticker}>
      <StickerMessageInnerComponent message={message} />
    </span>
  );
  return <Summary sign={sign} title={translateText("STICKER")} />;
}

function Contact({ content }: { content: string }) {
  const card = sharedContactOf(content);
  // Somebody known here goes before the card, for the name and the portrait alike. The number
  // below comes from the card in both cases.
  const person = useKnownPerson(card.userNumber) ?? card;
  return (
    <Summary
      sign={
        <span className={styles.portrait}>
          <FirstCharComponent user={person} size={AVATAR} />
        </span>
      }
      title={nameOf(person)}
      detail={formatNumber(card.userNumber)}
    />
  );
}

/** A quoted message in short, by its type. */
export function QuoteBody({ message, lines }: BodyProps) {
  const { type, content, metaData, imageMetaData } = message;
  const labelled = (icon: IconName, title: string, detail?: string) => (
    <Summary sign={<Tile icon={icon} />} title={title} detail={detail} />
  );

  // Types without this trait draw nothing and don't reach the switch.
  if (!hasTrait(type, "content")) return null;
  switch (type) {
    case EMsgTypes.text:
      return <QuotedText message={message} lines={lines} />;
    case EMsgTypes.image:
    case EMsgTypes.video: {
      // An own message that can be viewed once counts as not received, so it goes to Visual and
      // its sender sees the thumbnail.
      const Body = isReceivedViewOnce(message) ? ViewOnce : Visual;
      return <Body message={message} />;
    }
    case EMsgTypes.multiImages:
      return <Album message={message} />;
    case EMsgTypes.voice:
      return labelled(
        "VoiceMessage",
        translateText("VOICE_MESSAGE"),
        textFrom(metaData.voiceDuration),
      );
    case EMsgTypes.file:
      // An empty file name falls back to the general word, as a missing one does.
      return labelled("Document-01", imageMetaData.fileName || translateText("DOCUMENT"));
    case EMsgTypes.vemmoMediaFile: {
      // Name and extension are stored apart: "report" and "pdf" give "report.pdf". It stands as
      // the detail here, while a plain file has its name as the title.
      const fileName = `${textFrom(metaData.fileName)}.${textFrom(metaData.fileExtension)}`;
      return labelled("lock-closed", translateText("VEMMO_ENCRYPTED_FILE"), fileName);
    }
    case EMsgTypes.sticker:
      return <Sticker message={message} />;
    case EMsgTypes.shareContact:
      return <Contact content={content} />;
    case EMsgTypes.groupLink: {
      const card = sharedGroupOf(message);
      const sign = <GroupAvatar group={card} size={AVATAR} />;
      return (
        <Summary
          sign={<span className={styles.portrait}>{sign}</span>}
          title={card.groupName}
          detail={card.inviteLink}
        />
      );
    }
    default:
      // Checked when compiling: a type that can get past the trait check but has no case above
      // makes this line an error.
      return type satisfies never;
  }
}
