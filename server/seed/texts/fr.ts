/*
 * Carries the French account questions, collection names and texts for mailed codes, served for
 * "fr" and addressing the reader as "vous".
 */
import type { ServerTexts } from "./en";

/**
 * The space before "?" and the curly apostrophes count when placeOfQuestion compares texts: "Quel
 * a été votre premier concert ?" gives 5, but without that space it gives 0. The questions keep
 * the English order, since the place is what links a question to its counterpart in another
 * language.
 */
const texts: ServerTexts = {
  questions: [
    "Quel était le nom de votre premier animal de compagnie ?",
    "Comment s’appelait votre prof préféré ?",
    "Dans quelle rue habitait votre meilleur copain ou copine d’enfance ?",
    "Quel était votre surnom dans votre enfance ?",
    "Quel a été votre premier concert ?",
    "Quelle était la destination de votre premier voyage à l’étranger ?",
    "Quel plat avez-vous appris à cuisiner en premier ?",
    "Quel livre avez-vous lu le plus souvent ?",
    "Comment s’appelait votre jouet préféré ?",
    "Quel métier vouliez-vous faire dans votre enfance ?",
  ],
  names: {
    Friends: "Amis",
    Bubbles: "Bulles",
    Cats: "Chats",
    "Every day": "Au quotidien",
    Days: "Moments",
    Words: "Mots",
    Wallpapers: "Fonds d’écran",
    Engraved: "Gravures",
    Doodles: "Gribouillis",
    Calm: "Calme",
    Art: "Art",
    Recent: "Récents",
  },
  mail: {
    recoveryEmail: "Confirmez votre e-mail de récupération",
    recovery: "Retrouvez votre compte",
    twoStepEmail: "Activez la vérification en deux étapes",
    secondStep: "Terminez la connexion",
    newPin: "Confirmez votre nouveau code PIN",
    enterCode: "Saisissez ce code dans Yarvo :",
    notAskedFor: "Si vous ne l’avez pas demandé, ignorez cet e-mail.",
  },
};

export default texts;
