/**
 * Ties the number and title of a ringtone to its sound file. `as const` keeps the exact literals
 * in the type, so ids and file names can be checked at compile time.
 */
export const RINGTONES = [
  { id: 0, name: "Default", file: "call_notification.wav" },
  { id: 1, name: "Original", file: "ringtone_original.m4a" },
  { id: 2, name: "Bling", file: "ringtone_bling.m4a" },
  { id: 3, name: "Arcade", file: "ringtone_arcade.m4a" },
  { id: 4, name: "Amiable", file: "ringtone_amiable.m4a" },
  { id: 5, name: "Bell", file: "ringtone_bell.m4a" },
  { id: 6, name: "Metro", file: "ringtone_metro.m4a" },
  { id: 7, name: "Calm", file: "ringtone_calm.m4a" },
  { id: 8, name: "Caribbean", file: "ringtone_caribbean.m4a" },
] as const;
