/*
 * Delivers the Portuguese account questions, collection names and texts for mailed codes for the
 * key "pt", addressing the reader as "você".
 */
import type { ServerTexts } from "./en";

/**
 * The tuple type accepts exactly ten questions, so an eleventh needs the type and every other
 * language to grow along with it. "você" takes third-person verbs, as in "você foi" and "você
 * queria", and new texts have to follow that to match the rest.
 */
const texts: ServerTexts = {
  questions: [
    "Qual era o nome do seu primeiro animal de estimação?",
    "Como se chamava o professor ou a professora de que você mais gostava?",
    "Em que rua morava o seu melhor amigo ou a sua melhor amiga de infância?",
    "Que nome carinhoso davam a você na infância?",
    "Qual foi o primeiro show ou concerto a que você foi?",
    "Qual foi o primeiro país estrangeiro que você visitou?",
    "Qual foi o primeiro prato que você aprendeu a cozinhar?",
    "Que livro você leu mais vezes?",
    "Qual era o nome do seu brinquedo favorito?",
    "O que você queria ser quando crescesse?",
  ],
  names: {
    Friends: "Amigos",
    Bubbles: "Balões",
    Cats: "Gatos",
    "Every day": "Dia a dia",
    Days: "Momentos",
    Words: "Palavras",
    Wallpapers: "Fundos",
    Engraved: "Gravuras",
    Doodles: "Rabiscos",
    Calm: "Calma",
    Art: "Arte",
    Recent: "Recentes",
  },
  mail: {
    recoveryEmail: "Confirme seu e-mail de recuperação",
    recovery: "Recupere sua conta",
    twoStepEmail: "Ative a verificação em duas etapas",
    secondStep: "Conclua a entrada",
    newPin: "Confirme seu novo PIN",
    enterCode: "Digite este código no Yarvo:",
    notAskedFor: "Se você não pediu este código, ignore este e-mail.",
  },
};

export default texts;
