/*
 * Provides the Italian account questions, collection names and texts for mailed codes, found under
 * "it".
 */
import type { ServerTexts } from "./en";

/**
 * Rewording a question drops its old text from the lookup, and placeOfQuestion then returns 0 for
 * the old wording. "Quale libro hai letto più volte?" is eighth, like the English question about
 * the book read most often. In notAskedFor, "richiesto" agrees with the masculine "codice" of
 * enterCode.
 */
const texts: ServerTexts = {
  questions: [
    "Come si chiamava il tuo primo animale domestico?",
    "Come si chiamava l’insegnante che preferivi?",
    "In quale via abitava il tuo migliore amico o la tua migliore amica d’infanzia?",
    "Che soprannome avevi nell’infanzia?",
    "Qual è stato il primo concerto a cui hai assistito?",
    "Dove hai fatto il tuo primo viaggio all’estero?",
    "Qual è il primo piatto che hai imparato a cucinare?",
    "Quale libro hai letto più volte?",
    "Come si chiamava il tuo giocattolo preferito?",
    "Che lavoro volevi fare da grande?",
  ],
  names: {
    Friends: "Amici",
    Bubbles: "Fumetti",
    Cats: "Gatti",
    "Every day": "Ogni giorno",
    Days: "Giornate",
    Words: "Parole",
    Wallpapers: "Sfondi",
    Engraved: "Incisioni",
    Doodles: "Scarabocchi",
    Calm: "Calma",
    Art: "Arte",
    Recent: "Recenti",
  },
  mail: {
    recoveryEmail: "Conferma la tua email di recupero",
    recovery: "Rientra nel tuo account",
    twoStepEmail: "Attiva la verifica in due passaggi",
    secondStep: "Completa l’accesso",
    newPin: "Conferma il tuo nuovo PIN",
    enterCode: "Inserisci questo codice in Yarvo:",
    notAskedFor: "Se non l’hai richiesto, ignora questa email.",
  },
};

export default texts;
