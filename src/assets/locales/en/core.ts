/**
 * Short labels plus the texts shown when an action is irreversible, needs a connection or lacks a
 * permission. The two erase questions differ in reach: EVERYONE covers both people's copies, ME
 * only the user's own devices, so a mix-up would misstate something that can't be undone. The two
 * permission guides differ too: one points to the browser's site settings, the other to settings
 * outside the app.
 */
export const core = {
  FAST: "Fast",
  HACKER_VOICE: "Hacker",
  WHISPER: "Whisper",
  DELETE_CHAT_TEXT_EVERYONE: "Erase this chat for both of you? It can’t be brought back.",
  DELETE_CHAT_TEXT_ME: "Erase this chat from your devices? It can’t be brought back.",
  REQUIRES_INTERNET_CONNECTION:
    "You need to be online for this. Check your connection and try again.",
  CAMERA_PERMISSION_CALL: "Yarvo needs the camera for video calls.",
  MICROPHONE_PERMISSION_CALL: "Yarvo needs the microphone for calls.",
  GO_TO_SETTINGS: "Go to settings",
  HOW_TO_CHANGE_PERMISSIONS:
    "Permissions are set in your browser. Tap the icon beside the address, or open the browser’s site settings, and allow what Yarvo needs.",
  HOW_TO_CHANGE_APP_PERMISSIONS:
    "Permissions are set outside Yarvo. Look for it in the settings of your phone or your browser, and allow what it needs.",
} as const;
