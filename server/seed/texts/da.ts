/*
 * Supplies the Danish account questions, collection names and texts for mailed codes. The index
 * registers them under "da", the key by which textsIn finds them.
 */
import type { ServerTexts } from "./en";

/**
 * The type demands ten questions and every name and mail key, but it can't check their order.
 * "Hvor gik din første udlandsrejse hen?" must stay sixth, because place 6 asks about the first
 * trip abroad in English too.
 */
const texts: ServerTexts = {
  questions: [
    "Hvad hed dit første kæledyr?",
    "Hvad hed din yndlingslærer?",
    "På hvilken vej boede din bedste barndomsven?",
    "Hvad var dit kælenavn som barn?",
    "Hvilken koncert var din første?",
    "Hvor gik din første udlandsrejse hen?",
    "Hvilken ret lærte du først at lave?",
    "Hvilken bog har du læst flest gange?",
    "Hvad hed dit yndlingslegetøj?",
    "Hvad ville du være, når du blev stor?",
  ],
  names: {
    Friends: "Venner",
    Bubbles: "Talebobler",
    Cats: "Katte",
    "Every day": "Hver dag",
    Days: "Dage",
    Words: "Ord",
    Wallpapers: "Baggrunde",
    Engraved: "Graveringer",
    Doodles: "Kruseduller",
    Calm: "Ro",
    Art: "Kunst",
    Recent: "Seneste",
  },
  mail: {
    recoveryEmail: "Bekræft din gendannelsesmail",
    recovery: "Få adgang til din konto igen",
    twoStepEmail: "Slå totrinsbekræftelse til",
    secondStep: "Gør login færdigt",
    newPin: "Bekræft din nye pinkode",
    enterCode: "Indtast denne kode i Yarvo:",
    notAskedFor: "Hvis du ikke har bedt om den, kan du se bort fra denne mail.",
  },
};

export default texts;
