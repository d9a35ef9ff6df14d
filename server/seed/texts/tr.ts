/*
 * Serves Turkish readers their account questions, collection names and texts for mailed codes
 * under "tr", in the polite "siz" form.
 */
import type { ServerTexts } from "./en";

/**
 * In enterCode the name carries a case ending, "Yarvo’ya", whose vowel follows the last vowel of
 * the name, so another name can't simply be swapped in. notAskedFor repeats "kodu" and therefore
 * reads correctly without enterCode before it.
 */
const texts: ServerTexts = {
  questions: [
    "İlk evcil hayvanınızın adı neydi?",
    "En sevdiğiniz öğretmenin adı neydi?",
    "Çocukluktaki en iyi arkadaşınız hangi sokakta otururdu?",
    "Çocukken lakabınız neydi?",
    "Gittiğiniz ilk konser hangisiydi?",
    "İlk yurt dışı gezinizde nereye gittiniz?",
    "Pişirmeyi öğrendiğiniz ilk yemek neydi?",
    "En çok kez okuduğunuz kitap hangisi?",
    "En sevdiğiniz oyuncağın adı neydi?",
    "Büyüyünce ne olmak isterdiniz?",
  ],
  names: {
    Friends: "Arkadaşlar",
    Bubbles: "Konuşma balonları",
    Cats: "Kediler",
    "Every day": "Her gün",
    Days: "Günler",
    Words: "Kelimeler",
    Wallpapers: "Arka planlar",
    Engraved: "Gravürler",
    Doodles: "Karalamalar",
    Calm: "Huzur",
    Art: "Sanat",
    Recent: "Son",
  },
  mail: {
    recoveryEmail: "Kurtarma e-postanızı onaylayın",
    recovery: "Hesabınıza yeniden girin",
    twoStepEmail: "İki adımlı doğrulamayı açın",
    secondStep: "Girişi tamamlayın",
    newPin: "Yeni PIN kodunuzu onaylayın",
    enterCode: "Bu kodu Yarvo’ya girin:",
    notAskedFor: "Kodu siz istemediyseniz bu e-postayı dikkate almayın.",
  },
};

export default texts;
