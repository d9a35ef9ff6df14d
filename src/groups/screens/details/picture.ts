import { RefusalError } from "@/api/errors";
import { failureText } from "@/api/refusalText";
import { alertService } from "@/core/alerts";
import { mayShowChats } from "@/core/appLock";
import { logFailure } from "@/core/debugLog";
import { emitModalData } from "@/core/modals";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import { groupActions } from "@/groups/actions";
import { withLooseFiles } from "@/messaging/media/localFiles";
import { withMainSpinner } from "@/services/device/spinner";
import { browseImages, openCamera } from "@/services/pickers/photos";
import { choose } from "@/ui/home/actions/choose";
import { fullPictureOf } from "@/ui/kit/avatar/avatarRules";
import { EMsgTypes } from "@/wire/enums";
import type { ChatDetails } from "@/wire/records/conversation";

const PHOTO = { cropping: true, frame: 1, longestSide: 1500 };

/** After a dead line the same photo can go once more, without being taken and cropped again. */
async function upload(groupId: string, path: string): Promise<void> {
  try {
    const picture = { path, mime: "image/jpeg" };
    await withMainSpinner(() => groupActions.setPicture(groupId, picture));
  } catch (error) {
    // The empty app that a decoy PIN opens knows of no group.
    if (error instanceof RefusalError || !mayShowChats()) throw error;
    logFailure("Changing a group's picture", error);
    const message = failureText(error);
    const confirmText = translateText("TRY_AGAIN");
    if (await alertService.ask({ title: "Yarvo", message, confirmText })) {
      await upload(groupId, path);
    }
  }
}

async function change({ chatId }: ChatDetails, pick: typeof openCamera): Promise<void> {
  const photo = await pick(PHOTO);
  if (!photo) return;
  await withLooseFiles(EMsgTypes.image, async (loose) => {
    const path = await loose.name("jpeg");
    await device.files.write(path, photo.file);
    await upload(chatId, path);
  });
}

async function remove({ chatId }: ChatDetails): Promise<void> {
  const message = translateText("ARE_YOU_SURE_REMOVE_PROFILE_IMAGE");
  if (!(await alertService.ask({ title: "Yarvo", message, style: "destructive" }))) return;
  await groupActions.removePicture(chatId);
}

const CHOICES = {
  TAKE_IMAGE: (group: ChatDetails) => change(group, openCamera),
  BROWSE_IMAGE: (group: ChatDetails) => change(group, browseImages),
  async VIEW_PHOTO(group: ChatDetails) {
    emitModalData("SwipeableImageModal", true, { url: fullPictureOf(group) });
  },
  REMOVE_IMAGE: remove,
};

/** Everybody may look at it; admins also change it. */
export async function offerPicture(group: ChatDetails, isAdmin: boolean): Promise<void> {
  const hasPicture = fullPictureOf(group) !== "";
  const changes = isAdmin ? (["TAKE_IMAGE", "BROWSE_IMAGE"] as const) : [];
  const rest = hasPicture
    ? (["VIEW_PHOTO", ...(isAdmin ? ["REMOVE_IMAGE" as const] : [])] as const)
    : [];
  const offered: (keyof typeof CHOICES)[] = [...changes, ...rest];
  const choice = await choose(offered);
  if (choice) await CHOICES[choice](group);
}
