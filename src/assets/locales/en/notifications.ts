/**
 * Says what notifications tell the user, how they arrive and why they may not. The PUSH_ texts
 * have no placeholders, so they name neither sender nor content, in line with INSTANT_DESCRIPTION.
 * Four PUSHES_ texts separate the causes: permission refused, Home Screen needed, push service
 * silent, or server not sending to that service; showing the wrong one sends the user after the
 * wrong remedy. BROWSER_DECIDES_TEXT speaks of "the tone above", so the tone setting has to stand
 * above it. NOTIFICATION_TONE and NOTIFICATION_SOUND share one wording. Without `as const` the
 * values are typed as string, which is all `en` asks for.
 */
export const notifications = {
  // What a closed app's notifications say
  PUSH_MENTION: "You were mentioned",
  PUSH_REACTION: "New reaction to your message",
  PUSH_ADDED: "Added you by your QR code",
  PUSH_SCREENSHOT: "A screenshot of your chat was taken",
  PUSH_RECORDING: "Your chat is being recorded",
  PUSH_GROUP_INVITATION: "You’re invited to a group",
  PUSH_GROUP_JOINED: "You’re in",
  PUSH_ADMIN_INVITATION: "You’re invited to be an admin",

  // How they come
  INSTANT_NOTIFICATION: "Instant notifications",
  INSTANT_DESCRIPTION:
    "Messages and calls reach you while Yarvo is closed, by way of your browser’s push service. It never learns who writes, or what.",
  SLOW_DESCRIPTION:
    "For places without a push service. Yarvo looks for messages every few minutes while it stays open in the background. Calls don’t ring.",
  PUSHES_DONT_ARRIVE: "Notifications are off",
  PUSHES_REFUSED:
    "Your browser may not show any for Yarvo, so you hear of nothing while it’s closed.",
  PUSHES_NEED_HOME_SCREEN:
    "An iPhone or iPad shows them only for apps on the Home Screen. If you add Yarvo there and log in, earlier messages come back only from a backup.",
  PUSHES_UNREACHABLE:
    "Your browser’s push service doesn’t answer, so you hear of nothing while Yarvo is closed.",
  PUSHES_UNWANTED:
    "This server doesn’t send to your browser’s push service, so you hear of nothing while Yarvo is closed.",
  BROWSER_DECIDES: "What your browser decides",
  BROWSER_DECIDES_TEXT:
    "While Yarvo is closed, your browser and your phone choose the sound and the vibration, and may hold notifications back to save power. The tone above is for when Yarvo is open.",

  // What they are like
  DEFAULT_TONE: "Default",
  NOTIFICATION_TONE: "Message tone",
  NOTIFICATION_SOUND: "Message tone",
  MESSAGE_NOTIFICATIONS: "Message notifications",
  SHOW_NOTIFICATIONS: "Show notifications",
  SOUND: "Sound",
  IN_APP_NOTIFICATIONS: "While Yarvo is open",
  BANNER: "Banner and sound",
  SOUND_ONLY: "Sound only",
  RESET_NOTIFICATION_SETTINGS: "Reset notification settings",
  RESET_NOTIFICATION_SETTINGS_MESSAGE:
    "Turns notifications on for messages and calls, with their first sounds and banners.",
  RESET_NOTIFICATIONS: "Reset",
  YOUR_NOTIFICATION_SETTINGS_ARE_RESET: "Your notification settings are reset.",
};
