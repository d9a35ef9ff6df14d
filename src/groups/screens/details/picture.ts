import { alertService } from "@/core/alerts";
import { emitModalData } from "@/core/modals";
import { translateText } from "@/core/texts";
import { groupActions } from "@/groups/actions";
import { withMainSpinner } from "@/services/device/spinner";
import { deleteFileFromUrl } from "@/services/files/mediaFolder";
import { moveToConatiner } from "@/services/pickers/copies";
import { browseImages, openCamera } from "@/services/pickers/photos";
import { choose } from "@/ui/home/actions/choose";
import { fullPictureOf } from "@/ui/kit/avatar/avatarRules";
import { toBase64 } from "@/wire/bytes";
import type { ChatDetails } from "@/wire/records/conversation";

const PHOTO = { cropping: true, frame: 1, longestSide: 1500 };

async function change({ chatId }: ChatDetails, pick: typeof openCamera): Promise<void> {
  const photo = await pick(PHOTO);
  if (!photo) return;
  await withMainSpinner(async () => {
    const path = await moveToConatiner(
      toBase64(new Uint8Array(await photo.file.arrayBuffer())),
      "jpeg",
    );
    try {
      await groupActions.setPicture(chatId, { path, mime: "image/jpeg" });
    } finally {
      await deleteFileFromUrl(path);
    }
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
