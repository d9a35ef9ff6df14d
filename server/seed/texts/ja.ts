/*
 * Contains the Japanese account questions, collection names and texts for mailed codes, served for
 * "ja".
 */
import type { ServerTexts } from "./en";

/**
 * The questions end in the full-width "？", which placeOfQuestion doesn't treat as equal to "?".
 * enterCode is a whole sentence closed by "。" where the English one ends in a colon.
 */
const texts: ServerTexts = {
  questions: [
    "最初に飼ったペットの名前は？",
    "好きだった先生の名前は？",
    "子どもの頃の親友が住んでいた通りや町の名前は？",
    "子どもの頃のあだ名は？",
    "初めて行ったコンサートは？",
    "初めての海外旅行で行った場所は？",
    "最初に覚えた料理は？",
    "いちばん繰り返し読んだ本は？",
    "お気に入りだったおもちゃの名前は？",
    "子どもの頃になりたかったものは？",
  ],
  names: {
    Friends: "ともだち",
    Bubbles: "ふきだし",
    Cats: "ねこ",
    "Every day": "毎日",
    Days: "日々",
    Words: "ことば",
    Wallpapers: "壁紙",
    Engraved: "版画",
    Doodles: "落書き",
    Calm: "おだやか",
    Art: "アート",
    Recent: "最近",
  },
  mail: {
    recoveryEmail: "復旧用メールアドレスの確認",
    recovery: "アカウントの復旧",
    twoStepEmail: "2段階認証をオンにする",
    secondStep: "ログインを完了する",
    newPin: "新しいPINの確認",
    enterCode: "Yarvoにこのコードを入力してください。",
    notAskedFor: "心当たりがない場合は、このメールを無視してください。",
  },
};

export default texts;
