/*
 * Stores the Romanian account questions, collection names and texts for mailed codes, chosen by
 * the key "ro".
 */
import type { ServerTexts } from "./en";

/**
 * Annotating the constant makes the compiler reject an extra or misspelt key here as well as a
 * missing one. The questions about the teacher and the childhood friend name both the masculine
 * and the feminine form, so the wording fits either answer.
 */
const texts: ServerTexts = {
  questions: [
    "Cum se numea primul tău animal de companie?",
    "Cum se numea profesorul sau profesoara ta preferată?",
    "Pe ce stradă locuia cel mai bun prieten sau cea mai bună prietenă din copilărie?",
    "Ce poreclă aveai în copilărie?",
    "Care a fost primul concert la care ai mers?",
    "Unde ai mers în prima ta călătorie în străinătate?",
    "Care a fost primul fel de mâncare pe care ai învățat să-l gătești?",
    "Ce carte ai citit de cele mai multe ori?",
    "Cum se numea jucăria ta preferată?",
    "Ce visai să devii când vei fi mare?",
  ],
  names: {
    Friends: "Prieteni",
    Bubbles: "Baloane",
    Cats: "Pisici",
    "Every day": "Zi de zi",
    Days: "Momente",
    Words: "Cuvinte",
    Wallpapers: "Fundaluri",
    Engraved: "Gravuri",
    Doodles: "Mâzgăleli",
    Calm: "Calm",
    Art: "Artă",
    Recent: "Recente",
  },
  mail: {
    recoveryEmail: "Confirmă e-mailul de recuperare",
    recovery: "Recuperează-ți contul",
    twoStepEmail: "Activează verificarea în doi pași",
    secondStep: "Finalizează intrarea în cont",
    newPin: "Confirmă noul PIN",
    enterCode: "Introdu acest cod în Yarvo:",
    notAskedFor: "Dacă nu l-ai cerut tu, ignoră acest e-mail.",
  },
};

export default texts;
