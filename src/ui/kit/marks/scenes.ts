/** The pictures of the guides, each of two Phosphor drawings: one hatched, and a solid one before it. */
export const SCENES = {
  quon: ["identification-card", "globe-hemisphere-west"],
  addFriend: ["user", "plus-circle"],
  calls: ["chat-teardrop-text", "phone"],
  erasing: ["chat-teardrop-text", "eraser"],
  disappearing: ["chat-teardrop-dots", "timer"],
  pin: ["device-mobile", "lock-simple"],
  recovery: ["envelope-simple", "key"],
  accounts: ["cards", "plus-circle"],
  access: ["gear", "eye-slash"],
  encrypted: ["chat-teardrop-text", "lock-simple"],
  noTrace: ["database", "shield-check"],
  decoy: ["lock-simple", "mask-happy"],
  family: ["house-simple", "heart"],
  invitation: ["paper-plane-tilt", "link-simple"],
  accepted: ["handshake", "check-circle"],
  theme: ["chat-teardrop", "palette"],
  status: ["chat-teardrop-text", "check-circle"],
} as const;

export type SceneName = keyof typeof SCENES;
