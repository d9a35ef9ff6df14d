/** Picking, cropping and previewing what is about to be sent. */
export const preview = {
  PICKER_NOT_OPENED: "Couldn’t open your files. Try again.",
  PROCESSING_IMAGE: "Preparing the photo",
  PROCESSING_IMAGES: "Preparing the photos",
  PROCESSING_VIDEO: "Preparing the video",
  PROCESSING_DOCUMENT: "Preparing the file",
  NO_IMAGE_DATA_FOUND: "Couldn’t read that picture. Choose another.",
  VIDEO_NOT_READABLE: "Couldn’t read that video. Choose an MP4, MOV or WebM file.",
  FILE_NOT_PREPARED: "Couldn’t prepare the file. Check your connection and free space.",
  MAX_IMAGES_SENT: "Choose up to {0} photos at a time.",
  FILE_SHOULD_BE_LESS_THAN_50_MB: "A video can be {0} MB at most.",
  FILE_TYPE_NOT_SUPPORTED: "This kind of file can’t be sent. Put it into a ZIP file first.",
  FILE_IS_EMPTY: "That file is empty. Choose another.",

  CROP_PHOTO: "Crop photo",
  USE_PHOTO: "Use Photo",
};
