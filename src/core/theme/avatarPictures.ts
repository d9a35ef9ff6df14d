import { type AvatarEntry, avatars } from "./avatars";

export interface AvatarPicture extends AvatarEntry {
  avatarPath: string;
}

const paths = import.meta.glob<string>("../../assets/avatars/*.png", {
  eager: true,
  query: "?no-inline",
  import: "default",
});

/** The avatars with their pictures. They lie apart from the list, so that only the chooser loads them. */
export const avatarPictures: readonly AvatarPicture[] = avatars.flatMap((avatar) => {
  const avatarPath = paths[`../../assets/avatars/${avatar.avatarName}`];
  return avatarPath ? [{ ...avatar, avatarPath }] : [];
});
