/**
 * Supplies the English wording for signing up, from the screen name, PIN and avatar to the new
 * Quon, the permissions and account recovery. In THE_QUON and SHARE_YOUR_QUON no space comes
 * before {0}, so a value put there has to bring its own: with " 123456789" the first begins "The
 * Quon 123456789 is your number", and with an empty value it still reads well as "The Quon is your
 * number". BE_CAREFUL_TEXT_1 ends in a colon and leads into the three points, which
 * BE_CAREFUL_TEXT_2 then closes, so their order on the screen matters. CHOOSE_A_PIN takes the
 * PIN's length as {0} and doesn't fix it in the wording.
 */
export const signup = {
  NEXT: "Next",
  SKIP: "Skip",
  SET: "Set",
  NO_INTERNET_CONNECTION: "Couldn’t reach Yarvo. Check your connection and try again.",
  SET_UP_NOT_SAVED: "Couldn’t save. Free some space and try again.",

  SIGN_UP_STEPS: "Steps of signing up",
  SCREEN_NAME: "Screen name",
  PIN: "PIN",
  AVATAR: "Avatar",
  WHAT_SHOULD_WE_CALL_YOU: "What should we call you?",
  CHOOSE_A_USERNAME: "Choose a screen name",
  SCREEN_NAME_DESCRIPTION: "Friends see this name. It needn’t be your real one.",
  USERNAME__IS_REQUIRED: "Enter a screen name.",
  IS_NOT_A_VALID_USERNAME:
    "“{0}” can’t be a screen name. Choose one that isn’t too short and doesn’t look like a Quon, a link or Yarvo itself.",
  CHOOSE_A_PIN: "Choose a {0}-digit PIN",
  AS_AN_EXTRA_LAYER_OF_SECURITY:
    "It opens Yarvo and keeps your chats closed to anyone else who holds your phone.",
  CONFIRM_CHOOSEN_PIN: "Confirm your PIN",
  PLEASE_REENTER_THE_PIN_YOUVE_SELECTED: "Enter it once more. You’ll need it to get back in.",
  CONFIRMATION_PIN_DOES_NOT_MATCH:
    "That isn’t the PIN you chose. Try again, or go back to choose another.",

  SELECT_YOUR_AVATAR: "Choose your avatar",
  AVATAR_NUMBER: "Avatar {0}",
  CHOSEN_PICTURE: "The picture you chose",
  REMOVE_PROFILE_PICTURE: "Remove picture",
  CAMERA: "Camera",
  PHOTOS: "Photos",

  QUON_CAUTION_1: "Anyone who has your Quon can write to you, and a screen name can be anything.",
  BE_CAREFUL_TEXT_1: "Be careful if someone asks for:",
  BE_CAREFUL_POINT_1: "Your PIN or password",
  BE_CAREFUL_POINT_2: "Money, or your bank details",
  BE_CAREFUL_POINT_3: "A code or your private phrase",
  BE_CAREFUL_TEXT_2: "Yarvo never asks for these in a chat.",
  QUON_CAUTION_3: "Our own Quons",
  QUON_CAUTION_4: "Support",
  QUON_CAUTION_5: "News from the team",
  QUON_CAUTION_6: "If someone else says they speak for Yarvo, block and report them.",
  YOUR_QUON: "Your Quon",
  THE_QUON: "The Quon{0} is your number on Yarvo. Keep a note of it: you need it to log in.",
  LEARN_MORE_ABOUT_QUONS: "Learn more…",
  SHARE_QUON_NOW: "Share your Quon",
  SHARE_YOUR_QUON: "Give your Quon{0} to the people you want to hear from.",

  DOWNLOADING_DATA: "Fetching your contacts and chats",
  DEVICE_BLOCKED_1: "Access is blocked",
  DEVICE_BLOCKED_2:
    "This Quon or this device can’t use Yarvo. If that seems a mistake, write to us.",

  NOTIFICATION: "Notifications",
  NOTIFICATIONS: "Notifications",
  NOTIFICATIONS_PERMISSION: "Know when friends write",
  NOTIFICATION_TEXT:
    "Allow notifications to hear of new messages. You can change this at any time.",
  NOTIFICATIONS_NOT_ENABLED_TEXT:
    "Without notifications you only see new messages when you open Yarvo.",
  ENABLE: "Turn on",
  ALLOW: "Allow",
  PERMISSIONS: "Permissions",
  PERMISSIONS_DENIED: "Some things won’t work without these. You can allow them later.",
  CAMERA_PERMISSIONS_TEXT: "For photos and video calls",
  MICROPHONE: "Microphone",
  MICROPHONE_PERMISSIONS_TEXT: "For voice notes and calls",
  FILES_MEDIA: "Files and media",
  FILES_MEDIA_PERMISSIONS_TEXT: "For sending and saving files",
  ALLOW_NOTIFICATION: "Notifications",
  ALLOW_NOTIFICATION_PERMISSION: "For hearing of new messages",
  MIC_CAMERA_FILES_PERMISSION_TEXT:
    "Your browser has blocked a permission and won’t ask again. You can allow it in the settings.",

  SHOW_PASSWORD: "Show password",
  HIDE_PASSWORD: "Hide password",
  SETTING_UP_ACCOUNT_RECOVERY: "Setting up account recovery",
  SETTING_UP_ACCOUNT_RECOVERY_TEXT:
    "Yarvo has no phone number to reach you on. Account recovery lets you back in if you forget your PIN.",
  WE_RESPECT_YOUR_PRIVACY: "What you add is only used to check that it’s you.",
} as const;
