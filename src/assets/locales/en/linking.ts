/** Linking another device to the account. */
export const linking = {
  LINK_DEVICES: "Linked devices",
  LINK_A_DEVICE: "Link a device",
  LINK_A_DEVICE_V2: "Yarvo on your other devices",
  LINK_DESCRIPTION_LINE_V2:
    "Use the same account on a laptop or a tablet. Your chats are on both, and your phone needn’t be on.",
  DOWNLOAD_DESKTOP_VERSION: "On the other device, open",
  ALL_MESSAGES_ARE_ENCRYPTED_END_TO_END_ACROSS_DEVICES:
    "Your chats are copied from device to device, end-to-end encrypted.",

  TO_LINK_A_NEW_DEVICE: "To link another device",
  OPEN_DESKTOP_APP: "Open Yarvo there, choose “Log in”, then “Link to your phone”.",
  SCAN_QR_CODE_USING_YARVO_APP: "Scan the code that it shows with this phone.",
  YOUR_DEVICES_WILL_SECURELY_SYCN: "Keep both open until your chats have been copied.",
  YOU_CAN_MANAGE_LINKED_DEVICES:
    "Remove a device below to log it out. Logging out on this phone, or switching to another account, logs out all of them.",
  ACTIVE_AT: "Active {0}",
  UNLINK_DEVICE: "Remove {0}",
  UNLINK_DEVICE_QUESTION:
    "Delete “{0}” from your linked devices? Your chats will be erased from it.",

  LINK_DEVICE_LEARN_MORE_DESC_01:
    "A linked device uses your account: you can read and write there, and take calls.",
  LINK_DEVICE_LEARN_MORE_DESC_02:
    "Your contacts, your chats and their latest messages are copied from this phone when you link it. Older photos and files stay here.",
  LINK_DEVICE_LEARN_MORE_DESC_03:
    "Yarvo opens there with your PIN. Link only devices that are yours.",
  LINK_DEVICE_LEARN_MORE_DESC_04:
    "Logging out on this phone, or switching to another account, logs out your linked devices too, and erases your chats from them.",

  CANNOT_SCAN_DEVICE: "Yarvo is still connecting. Try again in a moment.",
  SCAN_A_YARVO_QR_CODE_TO_LINK_DEVICE: "Scan the code on the device you want to link",
  SYNC_COMPLETED_TITLE: "Your device is linked.",
  SYNC_FAILED: "Sync failed. Please try again.",
  DEVICE_LIMIT_REACHED: "Device limit reached",
  OLDER_COPY_ON_DEVICE:
    "This device still has an older copy of this account. Remove that copy here, then link again.",
  NO_DEVICE_BEHIND_CODE:
    "No device is waiting with this code. Scan the one that Yarvo shows on the other device.",
  LINKING_PROGRESS: "Copying your chats",

  LINK_TO_YOUR_PHONE: "Link to your phone",
  CODE_TO_LINK: "Code that links this device",
  STEPS_TO_LINK: `1. Open Yarvo on your phone.
2. Go to Settings, then Linked devices.
3. Tap “Link a device”.
4. Scan this code.`,
  LEAVE_LINKED_DEVICE_QUESTION:
    "Log out? Your chats will be erased from this device. To use Yarvo here again, link it from your phone.",
  ACCOUNT_CLOSED_ELSEWHERE: "Your account was deleted on another of your devices.",
  DEVICE_UNLINKED_ALERT:
    "This device is no longer linked to your account. To use Yarvo here, link it again from your phone.",
} as const;
