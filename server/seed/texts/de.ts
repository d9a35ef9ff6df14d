/*
 * Gives German readers their account questions, collection names and texts for mailed codes,
 * addressing them as "du". textsIn returns it for "de".
 */
import type { ServerTexts } from "./en";

/**
 * Only the values are translated: the keys come from the English objects, and a missing or renamed
 * one fails the type check. In notAskedFor, "ihn" points back to the masculine "Code" of
 * enterCode, so another noun there may need another pronoun.
 */
const texts: ServerTexts = {
  questions: [
    "Wie hieß dein erstes Haustier?",
    "Wie hieß dein Lieblingslehrer oder deine Lieblingslehrerin?",
    "In welcher Straße wohnte deine beste Freundin oder dein bester Freund aus der Kindheit?",
    "Welchen Spitznamen hattest du als Kind?",
    "Welches war dein erstes Konzert?",
    "Wohin ging deine erste Auslandsreise?",
    "Welches Gericht hast du als Erstes kochen gelernt?",
    "Welches Buch hast du am häufigsten gelesen?",
    "Wie hieß dein liebstes Spielzeug?",
    "Was wolltest du als Kind einmal werden?",
  ],
  names: {
    Friends: "Freunde",
    Bubbles: "Sprechblasen",
    Cats: "Katzen",
    "Every day": "Jeden Tag",
    Days: "Tage",
    Words: "Wörter",
    Wallpapers: "Hintergründe",
    Engraved: "Gravuren",
    Doodles: "Kritzeleien",
    Calm: "Ruhe",
    Art: "Kunst",
    Recent: "Zuletzt",
  },
  mail: {
    recoveryEmail: "Bestätige deine Wiederherstellungs-E-Mail",
    recovery: "Zurück in dein Konto",
    twoStepEmail: "Bestätigung in zwei Schritten einschalten",
    secondStep: "Anmeldung abschließen",
    newPin: "Bestätige deine neue PIN",
    enterCode: "Gib diesen Code in Yarvo ein:",
    notAskedFor: "Wenn du ihn nicht angefordert hast, ignoriere diese E-Mail.",
  },
};

export default texts;
