/*
 * Has the Traditional Chinese account questions, collection names and texts for mailed codes,
 * under "zht".
 */
import type { ServerTexts } from "./en";

/**
 * A question worded exactly as in "zhs" must stand at the same place, because the lookup keeps one
 * entry per text and this later language would win.
 */
const texts: ServerTexts = {
  questions: [
    "你第一隻寵物叫甚麼名字？",
    "你最喜歡的老師叫甚麼名字？",
    "你童年最好的朋友住在哪條街？",
    "你小時候的花名是甚麼？",
    "你第一次看的是誰的演唱會？",
    "你第一次出外旅行去了哪裏？",
    "你學會煮的第一道菜是甚麼？",
    "你看過最多次的書是哪一本？",
    "你最喜歡的玩具叫甚麼名字？",
    "你小時候的志願是甚麼？",
  ],
  names: {
    Friends: "朋友",
    Bubbles: "對話泡",
    Cats: "貓貓",
    "Every day": "每一天",
    Days: "日常",
    Words: "文字",
    Wallpapers: "背景圖片",
    Engraved: "版畫",
    Doodles: "塗鴉",
    Calm: "寧靜",
    Art: "藝術",
    Recent: "最近",
  },
  mail: {
    recoveryEmail: "確認你的備用電郵",
    recovery: "取回你的帳戶",
    twoStepEmail: "開啟兩步驗證",
    secondStep: "完成登入",
    newPin: "確認你的新 PIN 碼",
    enterCode: "請在 Yarvo 輸入此驗證碼：",
    notAskedFor: "如果不是你本人要求的，請忽略此電郵。",
  },
};

export default texts;
