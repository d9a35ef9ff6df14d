/** Accounts remember their questions by position: add to the end, never reorder or remove. */
export const QUESTIONS: readonly string[] = [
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
