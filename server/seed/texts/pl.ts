/*
 * Keeps the Polish account questions, collection names and texts for mailed codes, which the index
 * files under "pl".
 */
import type { ServerTexts } from "./en";

/**
 * Polish past-tense verbs show the gender of the person addressed, and the questions do without
 * such forms: in "Jakie przezwisko towarzyszyło ci w dzieciństwie?" the nickname is the subject. A
 * rewording with "you" as the subject of a past tense would have to pick a gender.
 */
const texts: ServerTexts = {
  questions: [
    "Jak miało na imię twoje pierwsze zwierzę?",
    "Jak się nazywał twój ulubiony nauczyciel lub nauczycielka?",
    "Na jakiej ulicy mieszkała najbliższa ci osoba z dzieciństwa?",
    "Jakie przezwisko towarzyszyło ci w dzieciństwie?",
    "Jaki był twój pierwszy koncert?",
    "Dokąd prowadziła twoja pierwsza podróż za granicę?",
    "Od jakiego dania zaczęła się twoja nauka gotowania?",
    "Do której książki wracasz najczęściej?",
    "Jak się nazywała twoja ulubiona zabawka?",
    "Jaki był twój wymarzony zawód w dzieciństwie?",
  ],
  names: {
    Friends: "Znajomi",
    Bubbles: "Dymki",
    Cats: "Koty",
    "Every day": "Na co dzień",
    Days: "Dni",
    Words: "Słowa",
    Wallpapers: "Tapety",
    Engraved: "Grawerunki",
    Doodles: "Bazgroły",
    Calm: "Spokój",
    Art: "Grafiki",
    Recent: "Ostatnie",
  },
  mail: {
    recoveryEmail: "Potwierdź e-mail do odzyskiwania",
    recovery: "Odzyskaj dostęp do konta",
    twoStepEmail: "Włącz weryfikację dwuetapową",
    secondStep: "Dokończ logowanie",
    newPin: "Potwierdź nowy PIN",
    enterCode: "Wpisz ten kod w Yarvo:",
    notAskedFor: "Jeśli to nie twoja prośba, zignoruj ten e-mail.",
  },
};

export default texts;
