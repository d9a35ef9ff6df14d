/*
 * Offers the actions on a group's picture and carries out the chosen one. A photo taken or browsed
 * is only handed to the caller's `onPick`; it reaches the group when `savePicture` is called with
 * it. Removal is different: once confirmed it changes the group straight away and then reports
 * `undefined`.
 */
import { alertService } from "@/core/alerts";
import { emitModalData } from "@/core/modals";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import { groupActions } from "@/groups/actions";
import { withLooseFiles } from "@/messaging/files/localFiles";
import { withMainSpinner } from "@/services/device/spinner";
import { browseImages, openCamera } from "@/services/pickers/photos";
import { choose } from "@/ui/home/actions/choose";
import { fullPictureOf } from "@/ui/kit/avatar/avatarRules";
import { EMsgTypes } from "@/wire/enums";
import type { ChatDetails } from "@/wire/records/conversation";

const PHOTO = { cropping: true, frame: 1, longestSide: 1500 };

/** Takes a picked photo to the members. */
export async function savePicture(groupId: string, photo: Blob): Promise<void> {
  await withLooseFiles(EMsgTypes.image, async (loose) => {
    // The photo is written to a file first, because `setPicture` is given a path and not the Blob.
    const path = await loose.name("jpeg");
    await device.files.write(path, photo);
    const picture = { path, mime: "image/jpeg" };
    await withMainSpinner(() => groupActions.setPicture(groupId, picture));
  });
}

/** Hears of a picked photo, which is still to be saved, and of none after a removal. */
type OnPick = (photo: Blob | undefined) => void;

async function pick(from: typeof openCamera, onPick: OnPick): Promise<void> {
  const photo = await from(PHOTO);
  // A picker that returns nothing makes no call, since `undefined` would be taken for a removal
  // and drop an earlier pick.
  if (photo) onPick(photo.file);
}

async function remove({ chatId }: ChatDetails, onPick: OnPick): Promise<void> {
  const message = translateText("ARE_YOU_SURE_REMOVE_PROFILE_IMAGE");
  if (!(await alertService.ask({ title: "Yarvo", message, style: "destructive" }))) return;
  await groupActions.removePicture(chatId);
  // Reached only after the removal has succeeded, so a refusal or an error leaves a picked photo
  // as it was.
  onPick(undefined);
}

const CHOICES = {
  TAKE_IMAGE: (_: ChatDetails, onPick: OnPick) => pick(openCamera, onPick),
  BROWSE_IMAGE: (_: ChatDetails, onPick: OnPick) => pick(browseImages, onPick),
  async VIEW_PHOTO(group: ChatDetails) {
    emitModalData("SwipeableImageModal", true, { url: fullPictureOf(group) });
  },
  REMOVE_IMAGE: remove,
};

/** Everybody may look at the picture; admins also change it. */
export async function offerPicture(
  group: ChatDetails,
  isAdmin: boolean,
  onPick: OnPick,
): Promise<void> {
  const hasPicture = fullPictureOf(group) !== "";
  const changes = isAdmin ? (["TAKE_IMAGE", "BROWSE_IMAGE"] as const) : [];
  const rest = hasPicture
    ? (["VIEW_PHOTO", ...(isAdmin ? ["REMOVE_IMAGE" as const] : [])] as const)
    : [];
  // An admin of a group with a picture gets all four choices; a plain member of a group without
  // one gets an empty list.
  const offered: (keyof typeof CHOICES)[] = [...changes, ...rest];
  const choice = await choose(offered);
  if (choice) await CHOICES[choice](group, onPick);
}
