type Ten = [string, string, string, string, string, string, string, string, string, string];

/** Accounts remember their questions by position: add to the end, never reorder or remove. */
const questions: Ten = [
  "What was the name of your first pet?",
  "What was the name of your favourite teacher?",
  "In which street did your best childhood friend live?",
  "What was your nickname as a child?",
  "What was the first concert you went to?",
  "Where did you go on your first trip abroad?",
  "What was the first dish you learnt to cook?",
  "Which book have you read most often?",
  "What was the name of your favourite toy?",
  "What did you want to be when you grew up?",
];

/** Of the collections of stickers and wallpapers. */
const names = {
  Friends: "Friends",
  Bubbles: "Bubbles",
  Cats: "Cats",
  "Every day": "Every day",
  Days: "Days",
  Words: "Words",
  Wallpapers: "Wallpapers",
  Engraved: "Engraved",
  Doodles: "Doodles",
  Calm: "Calm",
  Art: "Art",
  Recent: "Recent",
};

/** Around a mailed code. */
const mail = {
  recoveryEmail: "Confirm your recovery email",
  recovery: "Get back into your account",
  twoStepEmail: "Switch on two-step verification",
  secondStep: "Finish logging in",
  newPin: "Confirm your new PIN",
  enterCode: "Enter this code in Yarvo:",
  notAskedFor: "If you didn’t ask for it, ignore this email.",
};

/** The questions stand in the same order in every language. */
export interface ServerTexts {
  questions: Ten;
  names: Readonly<Record<keyof typeof names, string>>;
  mail: Readonly<Record<keyof typeof mail, string>>;
}

export default { questions, names, mail };
