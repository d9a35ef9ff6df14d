/*
 * Loads, saves and removes the account's profile picture and tells friends of the change. A
 * picture comes as bytes from loadAvatar or pickPhoto; saveProfilePicture writes them to a loose
 * file, uploads that and then updates the record through storePicture. Saving and removing both
 * run inside change, which joins the server's step with the details for friends. Both watch the
 * account from their start, so that an answer that comes after a switch isn't written into another
 * account's record.
 */
import { apiService } from "@/api";
import { ApiError } from "@/api/errors";
import { watchAccount } from "@/core/async/lateReplies";
import { corvelService } from "@/core/corvel";
import { tolerate } from "@/core/debugLog";
import { forgetPicture } from "@/core/media/mediaFiles";
import { pathFinder } from "@/core/media/mediaPaths";
import { fetchWhole } from "@/core/server/fetchWhole";
import { dbService } from "@/db";
import { device } from "@/device";
import { withLooseFiles } from "@/messaging/files/localFiles";
import { type DetailChange, emitUserDetail } from "@/messaging/friends/ownDetails";
import { deleteFileFromUrl, storedForm } from "@/services/files/mediaFolder";
import { create60x60Image } from "@/services/files/pictures";
import { browseImages, openCamera } from "@/services/pickers/photos";
import { changeAndTellFriends } from "@/services/session/announce";
import { changeOwnSettings } from "@/services/session/serverCopy";
import { toBase64 } from "@/wire/bytes";
import { EMsgTypes } from "@/wire/enums";
import { ExpectedError, UnreachableError } from "@/wire/expected";

const PHOTO = { cropping: true, frame: 1, longestSide: 1500 };
const WEB_ADDRESS = /^https?:\/\/\S+$/;

/** Chosen, and not saved yet. */
export interface PendingPicture {
  bytes: Uint8Array<ArrayBuffer>;
  mime: "image/jpeg" | "image/png";
}

const AVATAR_DEADLINE_MS = 20_000;

export async function loadAvatar(avatarPath: string): Promise<PendingPicture> {
  const response = await fetchWhole(avatarPath, AVATAR_DEADLINE_MS);
  // Without this check the body of an error answer would be uploaded as if it were the avatar.
  if (!response.ok) throw new UnreachableError(`The avatar was answered with ${response.status}`);
  return { bytes: new Uint8Array(await response.body.arrayBuffer()), mime: "image/png" };
}

/** Nothing when the person cancels, or has been told that the photo can't be read. */
export async function pickPhoto(source: "camera" | "library"): Promise<PendingPicture | undefined> {
  const photo = await (source === "camera" ? openCamera(PHOTO) : browseImages(PHOTO));
  return photo && { bytes: new Uint8Array(await photo.file.arrayBuffer()), mime: "image/jpeg" };
}

/**
 * Makes the small picture that friends get as a data URL. The file that create60x60Image leaves is
 * deleted at once, as only the base64 data is used.
 */
async function thumbnailOf({ bytes }: PendingPicture): Promise<string> {
  const { path, data } = await create60x60Image(toBase64(bytes));
  await deleteFileFromUrl(pathFinder(path));
  return `data:image/JPEG;base64,${data}`;
}

async function upload(path: string, mime: string): Promise<string> {
  const previous = corvelService.get().imageUrl ?? "";
  const { data } = await apiService.uploadProfilePicture(
    { path, mime },
    WEB_ADDRESS.test(previous) ? previous : "",
  );
  // Thrown before storePicture is reached, so the record keeps its former picture.
  if (!WEB_ADDRESS.test(data)) throw new ApiError("malformed", "The upload gave no address");
  return data;
}

async function storePicture(picture: { imageUrl: string; thumbLocalUrl: string }): Promise<void> {
  // The former addresses have to be read before set replaces them: read later, they would name the
  // new picture, and forgetPicture would be given that one.
  const { imageUrl, thumbLocalUrl } = corvelService.get();
  // The server has it: what this phone can't save now goes along with the record's next change.
  await tolerate("Storing the picture", corvelService.set(picture));
  // Read anew after the change, so that the remembered account gets the new picture. Without a
  // userNumber there is nothing to remember it under.
  const { userNumber, ...me } = corvelService.get();
  if (userNumber) {
    await tolerate(
      "Remembering the picture",
      dbService.updateRememberdAccount({ ...me, userNumber }),
    );
  }
  await forgetPicture({ imageUrl, thumbLocalUrl });
}

/** Tells friends and the account's other devices how the profile stands. */
export const announceProfile = () =>
  emitUserDetail({ profile: { thumbBase64: "" }, updatedBy: "profilePictureChanged" });

/**
 * Friends can hear of a change whose save has failed, since an answer may get lost after the
 * server has taken the picture.
 */
const change = (save: () => Promise<void>, profile: DetailChange["profile"]) =>
  changeAndTellFriends(() => changeOwnSettings(save, "picture"), "profilePictureChanged", profile);

/** The record changes only once the server has the picture. */
export async function saveProfilePicture(picture: PendingPicture): Promise<void> {
  // Begun before the first await; begun later, it could take an account that was switched to
  // meanwhile for the right one.
  const isSameAccount = watchAccount();
  const thumbBase64 = await thumbnailOf(picture);
  const save = () =>
    withLooseFiles(EMsgTypes.image, async (loose) => {
      const copy = await loose.name("jpeg");
      await device.files.write(copy, picture.bytes);
      const imageUrl = await upload(copy, picture.mime);
      if (!isSameAccount()) throw new ExpectedError("The account changed during the upload");
      // Kept only after the upload: until then the copy counts as loose, and one left by a killed
      // app is cleared away after the next start. It comes before storePicture, so that the record
      // doesn't point to a loose file.
      await loose.keep([copy]);
      await storePicture({ imageUrl, thumbLocalUrl: storedForm(copy) });
    });
  await change(save, { thumbBase64 });
}

export async function removeProfilePicture(): Promise<void> {
  const isSameAccount = watchAccount();
  async function remove(): Promise<void> {
    await apiService.removeProfilePicture();
    if (!isSameAccount()) throw new ExpectedError("The account changed during the removal");
    await storePicture({ imageUrl: "", thumbLocalUrl: "" });
  }
  await change(remove, { thumbBase64: "", isProfileRemoved: true });
}
