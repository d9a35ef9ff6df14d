/*
 * Shows the kit's pictures on one scrolling page: avatars with and without an image, empty states
 * in a pager, reactions, brand marks, portraits and icons. Reactions, portraits and icons are
 * listed from their registries, so a new entry there appears here by itself. The pager and its
 * dots share one page number, and either can change it.
 */
import { useState } from "react";
import { avatarPictures } from "@/core/theme/avatarPictures";
import { friendColor } from "@/core/theme/friendColors";
import { isKeyOf } from "@/core/theme/isKeyOf";
import { defaultGroupImage, reactionPictures } from "@/core/theme/pictures";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";
import {
  FirstCharComponent,
  GroupAvatar,
  NoteToSelfAvatar,
  UserImageComponent,
} from "../avatar/Avatar";
import { EmptyState } from "../frame/EmptyState";
import { PageDots, Pager } from "../frame/Pager";
import { ScrollArea } from "../frame/Screen";
import { Icon } from "../icons/Icon";
import { DRAWINGS } from "../icons/registry";
import { Logo, Wordmark } from "../marks/Brand";
import styles from "./Gallery.module.css";

/**
 * Object.keys gives plain strings. The filter narrows them to the names that Icon accepts, and
 * drops none that DRAWINGS really holds. It runs once, when the module loads.
 */
const ICON_NAMES = Object.keys(DRAWINGS).filter((name) => isKeyOf(DRAWINGS, name));

export function PicturesPage() {
  // Counts from 0. The dots are given a fixed count of 5, which has to change along with the
  // number of empty states in the pager.
  const [page, setPage] = useState(0);
  // Resolved against the page's address, so the avatar gets an absolute one even if the default
  // image is a relative path.
  const groupPicture = new URL(defaultGroupImage, location.href).href;
  // Each letter of the string becomes an alias and also the React key, so no letter may occur
  // twice. Colours start at the fourth: B takes friendColor[3] and T, the seventh letter,
  // friendColor[9].
  return (
    <ScrollArea>
      <div className={styles.shelf}>
        <UserImageComponent user={undefined} />
        <GroupAvatar />
        <GroupAvatar group={{ imageUrl: groupPicture }} showGroupLogo />
        <NoteToSelfAvatar />
        <FirstCharComponent user={{ userNumber: OFFICIAL_NUMBERS.support }} />
        {[..."BRJMKAT"].map((userAlias, index) => (
          <FirstCharComponent key={userAlias} user={{ userAlias, color: friendColor[index + 3] }} />
        ))}
      </div>
      <Pager page={page} onPageChange={setPage}>
        <EmptyState picture="unread" text="You’re all caught up" />
        <EmptyState picture="favourites" text="No favourites yet" />
        <EmptyState picture="requests" text="No requests waiting" />
        <EmptyState picture="groups" text="No groups yet" />
        <EmptyState icon="Call" text="No calls yet" />
      </Pager>
      <PageDots count={5} page={page} onPageChange={setPage} />
      <div className={styles.shelf}>
        {Object.entries(reactionPictures).map(([name, path]) => (
          <img key={name} src={path} alt={name} width={32} height={32} />
        ))}
        <Logo size={40} />
        <Wordmark />
      </div>
      <div className={styles.shelf}>
        {avatarPictures.map(({ avatarId, avatarName, avatarPath }) => (
          <img
            key={avatarId}
            src={avatarPath}
            alt={avatarName}
            loading="lazy"
            className={styles.portrait}
          />
        ))}
      </div>
      <div className={styles.shelf}>
        {ICON_NAMES.map((name) => (
          <span key={name} title={name}>
            <Icon name={name} />
          </span>
        ))}
      </div>
    </ScrollArea>
  );
}
