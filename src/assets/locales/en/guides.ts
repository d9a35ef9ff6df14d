/**
 * Explains the app in plain words: a quick guide, an introduction, first steps with contacts and
 * the mission page. Several texts continue each other across keys: REGISTER_SCREEN_3_C names the
 * decoy PIN and REGISTER_SCREEN_4_A says what it does, so reword them together. Encryption is
 * promised for what is written to a friend; keep that limit when editing. In "Quon{0}" the
 * placeholder touches the word, so an argument must bring its own space: "12" would give "Quon12".
 * Two keys are quoted because a leading digit or an "&" is not allowed in a bare property name.
 * COMPLETELY_OPTIONAL says three questions, as recovery does.
 */
export const guides = {
  // The quick guide
  GUIDE_TO_YARVO: "Quick guide",
  FINISH: "Finish",
  ALLOWS_YOU_TO_TEXT_AND_CALL:
    "Text and call with your Quon{0}, anywhere in the world. It stands in for a phone number.",
  HOW_TO_ADD_FRIENDS: "Add your friends",
  CONNECT_WITH_YOUR_FRIENDS:
    "Send your link, scan a code or type a Quon{0} to add someone to your contacts.",
  TAP_ON_THE_ICONS: "Write in the chat, or tap the phone or the camera at its top to call.",
  DELETING_MESSAGES_FROM_EVERYWHERE: "Erase everywhere",
  PRESS_AND_HOLD_ANY_MESSAGES: "Press and hold a message to erase it from your phone and theirs.",
  DISAPPEARING_MESSAGES: "Disappearing messages",
  TAP_HERE_TO_SEND:
    "Set a time in the chat. Your messages disappear that long after they were seen.",
  "4_DIGIT_PIN_SECURITY": "Your PIN",
  AS_AN_EXTRA_LAYER_OF_PRIVACY: "A PIN locks Yarvo. A decoy PIN, if you set one, opens it empty.",
  COMPLETELY_OPTIONAL:
    "An email, three questions or a private phrase bring you back in if you forget your PIN. It’s up to you.",
  ADD_MULTIPLE_YARVO_NUMBERS: "More than one Quon",
  YOU_CAN_GET_ADDITIONAL:
    "Keep work and family apart. Each account has its own PIN, contacts and chats.",
  "MANAGE_PRIVACY_&_ACCESS": "Privacy and access",
  FROM_THE_SETTINGS:
    "In the settings, choose who may write to you or call you, and whether others see when you’re online.",
  DATA_NOT_COLLECTED: "We don’t ask who you are",
  DATA_NOT_STORED_INFO:
    "No phone number and no address book. What you write to a friend is encrypted on your phone, and opened on theirs.",

  // The introduction
  SECURE_MESSENGER: "Private messenger",
  REGISTER_SCREEN_1_A: "No phone number needed",
  REGISTER_SCREEN_1_B: "Just a name and a PIN",
  REGISTER_SCREEN_2_A: "Encrypted from phone to phone",
  REGISTER_SCREEN_2_B: "Only the two of you can read it",
  REGISTER_SCREEN_3_B: "Messages that disappear once they’ve been seen",
  REGISTER_SCREEN_3_C: "A decoy PIN",
  REGISTER_SCREEN_4_A: "It opens Yarvo empty",
  REGISTER_SCREEN_5_A: "Erase a message on both phones",
  REGISTER_SCREEN_6_A: "Voice and video calls",
  REGISTER_SCREEN_6_B: "With friends anywhere",
  CREATE_ACCOUNT_NOW: "Create account",
  IN_TWO_EASY_STEPS: "Choose a name, then a PIN",

  // First contacts
  COMMUNICATE_SECURELY_WITH_FAMILY: "Talk privately with your family",
  SWIPE_TO_GO_ON: "Swipe to go on",
  TO_INVITE: "Use a QR code or their Quon, or send them your link.",
  AFTER_ACCEPT:
    "When they open your link, you’re in each other’s contacts. Tap their name and say hello.",
  NOW_YOU_CAN: "Write to each other and share photos",
  NO_NEED_FOR: "No phone numbers, no country codes",
  CALL_AND_TEXT: "Call and text wherever you are",
  SECURE_WITH_END: "Encrypted from phone to phone",

  // The mission
  OUR_MISSON: "Our mission",
  MISSION_STATEMENT_TEXT_NEW_2:
    "Talking to someone should be as private as sitting beside them. We build Yarvo to make it so.",
  MISSION_CLOSING_PHRASE: "Your words belong to you and to whoever you choose.",
  PURPOSE: "Why we do it",
  MISSION_TEXT:
    "A phone number follows you for years, through every list it was ever written on. Yarvo gives you a number that says nothing about you.",
  PURPOSE_TWO:
    "What you write to a friend is encrypted on your phone and opened on theirs. Nobody in between can read it, and that includes us.",
  PURPOSE_THREE:
    "What was said should be able to end. You can erase a message on both phones, or give it a time after which it’s gone.",
  PURPOSE_FOUR_ONE:
    "We’d rather tell you what Yarvo can’t do than let you rely on something that isn’t there. The questions and answers say it plainly.",
  MISSION_STATEMENT_FIVE: "Who it’s for",
  JOURNALIST: "Journalists",
  MISSION_STATEMENT_SIX: "Talk to a source without asking for a phone number.",
  FAMILIES: "Families",
  FAMILIES_DESC: "Share photos and plans that are nobody else’s business.",
  BUSINESSES: "Professionals",
  PROFESSIONALS_DESC: "Keep what clients and patients tell you apart from your private chats.",
  BUSINESS_OWNERS: "Business owners",
  BUSINESS_OWNERS_DESC: "Talk over offers and ideas before they’re public.",
  CELEBRITIES: "People in the public eye",
  CELEBRITIES_DESC: "Be reached, and decide by whom.",
  CITIZENS: "Everyone",
  CITIZENS_DESC: "A private word is for all of us.",
  BUYERS_SELLERS: "Buyers and sellers",
  BUYERS_SELLERS_DESC: "Settle a deal without leaving a phone number behind.",
  NETWORKING: "New acquaintances",
  NETWORKING_DESC: "Stay in touch, and part again with one tap.",
  ABUSE_OF_PLATFORM: "No place for abuse",
  ILLEGAL_USE_DESC:
    "Yarvo isn’t there to threaten, cheat or harm anyone, or for anything else that’s against the law. Block whoever does it, and report them to us.",
  WELCOME_YARVO_TEXT: "Welcome to Yarvo",
} as const;
