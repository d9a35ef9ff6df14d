import { type ReactNode, useSyncExternalStore } from "react";
import { globalState } from "@/core/globalState";
import { emitModalData } from "@/core/modals";
import { translateText } from "@/core/texts";
import { friendColorOf } from "@/core/theme/friendColors";
import { defaultImage } from "@/core/theme/pictures";
import { onPicturesChanged, pictureAtHand } from "@/db/profiles/pictures";
import { isOn } from "@/wire/json";
import { classNames, px } from "../classNames";
import { Icon } from "../icons/Icon";
import { Logo } from "../marks/Brand";
import styles from "./Avatar.module.css";
import {
  type AvatarOwner,
  faceOf,
  fullPictureOf,
  hidesPicture,
  initialOf,
  isMe,
  isOfficial,
} from "./avatarRules";
import { CachedImageComponent } from "./CachedImageComponent";

interface Sized {
  /** 50 unless given. */
  size?: number;
  className?: string;
}

interface CircleProps extends Sized {
  look?: string;
  color?: string;
  /** Makes the avatar a button that opens this picture in the viewer. */
  fullPicture?: string;
  children: ReactNode;
}

function Circle({ size, className, look, color, fullPicture, children }: CircleProps) {
  const shape = {
    className: classNames(styles.avatar, look, className),
    style: { "--avatar": px(size), "--friend": color },
    children,
  };
  if (!fullPicture) return <span aria-hidden {...shape} />;
  return (
    <button
      type="button"
      aria-label={translateText("VIEW_PICTURE")}
      {...shape}
      onClick={() => emitModalData("SwipeableImageModal", true, { url: fullPicture })}
    />
  );
}

function Picture({ url, defaultSource }: { url: string; defaultSource?: string }) {
  return (
    <CachedImageComponent url={url} defaultSource={defaultSource} className={styles.picture} />
  );
}

interface PersonProps extends Sized {
  user: AvatarOwner | null | undefined;
  /** A member shown in a group. */
  isFromGroup?: boolean;
  /** A tap opens the full picture. Not for an avatar inside another button. */
  showFullImage?: boolean;
}

/** A record may be older than the picture, and most hold none. */
function useFace(user: AvatarOwner, size?: number) {
  const atHand = useSyncExternalStore(onPicturesChanged, () =>
    isMe(user) ? "" : pictureAtHand(user.userNumber ?? ""),
  );
  return faceOf(user, atHand, size);
}

/** A person's picture where it may be seen, else the default picture. */
export function UserImageComponent({ user, isFromGroup, showFullImage, ...circle }: PersonProps) {
  const shown = user && (isFromGroup || !hidesPicture(user)) ? user : {};
  const { picture, meanwhile = defaultImage } = useFace(shown, circle.size);
  return (
    <Circle
      {...circle}
      look={classNames(styles.pictured, styles.plain)}
      fullPicture={showFullImage ? fullPictureOf(shown) : ""}
    >
      <Picture url={picture} defaultSource={meanwhile} />
    </Circle>
  );
}

interface FirstCharProps extends PersonProps {
  /** In place of the friend's own colour. */
  bgColor?: string;
}

/** A person's picture where it may be seen, else the initial; official accounts in a silver ring. */
export function FirstCharComponent({ bgColor, ...person }: FirstCharProps) {
  const { size, className, isFromGroup, showFullImage } = person;
  const user = person.user ?? {};
  const official = isOfficial(user);
  const isHidden = !official && (hidesPicture(user) || isOn(user.isBlockedByMe));
  const { picture, meanwhile } = useFace(isHidden ? {} : user, size);
  if (isFromGroup && isMe(user)) {
    return <AccountAvatar user={user} size={size} className={className} />;
  }

  return (
    <Circle
      size={size}
      className={className}
      look={official ? styles.official : picture && styles.pictured}
      color={bgColor ?? friendColorOf(user.color, globalState.theme)}
      fullPicture={showFullImage && picture ? fullPictureOf(user) : ""}
    >
      {/* Under the picture too: it holds the place until that has loaded, or if it never does. */}
      {initialOf(user) || <Icon name="ProfilePlace" />}
      {picture && <Picture url={picture} defaultSource={meanwhile} />}
      {official && <Logo className={styles.badge} />}
    </Circle>
  );
}

/** An account of this phone, signed in or not: its picture, else the initial. */
export function AccountAvatar({ user, ...circle }: Sized & { user: AvatarOwner }) {
  const Person = fullPictureOf(user) ? UserImageComponent : FirstCharComponent;
  return <Person {...circle} user={{ ...user, userAlias: user.userName, imHisFriend: true }} />;
}

interface GroupAvatarProps extends Sized {
  group?: Pick<AvatarOwner, "imageUrl" | "thumbLocalUrl"> | null;
  showGroupLogo?: boolean;
  showFullImage?: boolean;
}

export function GroupAvatar({ group, showGroupLogo, showFullImage, ...circle }: GroupAvatarProps) {
  const picture = fullPictureOf(group ?? {});
  return (
    <Circle {...circle} look={styles.group} fullPicture={showFullImage ? picture : ""}>
      <Icon name="group" className={classNames(picture && styles.meanwhile)} />
      {picture && <Picture url={picture} />}
      {picture && showGroupLogo && <Icon name="HomeGroupsFilled" className={styles.badge} />}
    </Circle>
  );
}

export function NoteToSelfAvatar(circle: Sized) {
  return (
    <Circle {...circle} look={styles.self}>
      <Icon name="Notes" />
    </Circle>
  );
}
