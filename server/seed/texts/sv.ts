/*
 * Brings together the Swedish account questions, collection names and texts for mailed codes,
 * served for "sv".
 */
import type { ServerTexts } from "./en";

/**
 * "Vad ville du bli när du blev stor?" has index 9 and so place 10, which equals QUESTION_COUNT
 * and is the highest place there is. In notAskedFor, "den" refers to "koden" in enterCode, so the
 * two texts should change together.
 */
const texts: ServerTexts = {
  questions: [
    "Vad hette ditt första husdjur?",
    "Vad hette din favoritlärare?",
    "På vilken gata bodde din bästa barndomsvän?",
    "Vilket smeknamn hade du som barn?",
    "Vilken var den första konserten du gick på?",
    "Vart gick din första utlandsresa?",
    "Vilken var den första maträtten du lärde dig laga?",
    "Vilken bok har du läst flest gånger?",
    "Vad hette din favoritleksak?",
    "Vad ville du bli när du blev stor?",
  ],
  names: {
    Friends: "Vänner",
    Bubbles: "Pratbubblor",
    Cats: "Katter",
    "Every day": "Varje dag",
    Days: "Dagar",
    Words: "Ord",
    Wallpapers: "Bakgrunder",
    Engraved: "Gravyrer",
    Doodles: "Klotter",
    Calm: "Lugn",
    Art: "Konst",
    Recent: "Senaste",
  },
  mail: {
    recoveryEmail: "Bekräfta din återställningsadress",
    recovery: "Kom in på ditt konto igen",
    twoStepEmail: "Slå på tvåstegsverifiering",
    secondStep: "Slutför inloggningen",
    newPin: "Bekräfta din nya PIN-kod",
    enterCode: "Ange den här koden i Yarvo:",
    notAskedFor: "Om du inte har bett om den kan du bortse från det här mejlet.",
  },
};

export default texts;
