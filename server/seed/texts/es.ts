/*
 * Holds the Spanish account questions, collection names and texts for mailed codes, which textsIn
 * returns for "es".
 */
import type { ServerTexts } from "./en";

/**
 * placeOfQuestion looks a question up by its exact text, so the opening "¿" and the accents are
 * part of the key. Names needn't be literal: "Every day" is "Día a día" and Days is "Momentos",
 * which keeps the two collections apart.
 */
const texts: ServerTexts = {
  questions: [
    "¿Cómo se llamaba tu primera mascota?",
    "¿Cómo se llamaba tu profe favorito?",
    "¿En qué calle vivía tu mejor amistad de la infancia?",
    "¿Qué apodo tenías en la infancia?",
    "¿Cuál fue el primer concierto al que fuiste?",
    "¿A dónde fuiste en tu primer viaje al extranjero?",
    "¿Qué plato aprendiste a cocinar primero?",
    "¿Qué libro has leído más veces?",
    "¿Cómo se llamaba tu juguete favorito?",
    "¿Qué querías ser de mayor?",
  ],
  names: {
    Friends: "Amigos",
    Bubbles: "Burbujas",
    Cats: "Gatos",
    "Every day": "Día a día",
    Days: "Momentos",
    Words: "Palabras",
    Wallpapers: "Fondos",
    Engraved: "Grabados",
    Doodles: "Garabatos",
    Calm: "Calma",
    Art: "Arte",
    Recent: "Recientes",
  },
  mail: {
    recoveryEmail: "Confirma tu correo de recuperación",
    recovery: "Recupera tu cuenta",
    twoStepEmail: "Activa la verificación en dos pasos",
    secondStep: "Termina de iniciar sesión",
    newPin: "Confirma tu PIN nuevo",
    enterCode: "Escribe este código en Yarvo:",
    notAskedFor: "Si no lo pediste, ignora este correo.",
  },
};

export default texts;
