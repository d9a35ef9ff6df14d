/*
 * Has the Simplified Chinese account questions, collection names and texts for mailed codes.
 */
import type { ServerTexts } from "./en";

/**
 * The key is "zhs", matched exactly: textsIn("zh") or textsIn("zh-CN") returns English, so a
 * caller has to map such tags first.
 */
const texts: ServerTexts = {
  questions: [
    "你养的第一只宠物叫什么名字？",
    "你最喜欢的老师叫什么名字？",
    "你小时候最好的朋友住在哪条街？",
    "你小时候的外号是什么？",
    "你第一次去看的是谁的演唱会？",
    "你第一次出国去了哪里？",
    "你学会做的第一道菜是什么？",
    "你读过最多遍的书是哪一本？",
    "你最喜欢的玩具叫什么名字？",
    "你小时候的梦想职业是什么？",
  ],
  names: {
    Friends: "朋友",
    Bubbles: "气泡",
    Cats: "猫咪",
    "Every day": "每一天",
    Days: "日常",
    Words: "文字",
    Wallpapers: "背景图",
    Engraved: "版画",
    Doodles: "涂鸦",
    Calm: "宁静",
    Art: "艺术",
    Recent: "最近",
  },
  mail: {
    recoveryEmail: "确认你的备用邮箱",
    recovery: "找回你的账号",
    twoStepEmail: "开启两步验证",
    secondStep: "完成登录",
    newPin: "确认你的新 PIN 码",
    enterCode: "请在 Yarvo 中输入此验证码：",
    notAskedFor: "如果不是你本人请求的，请忽略此邮件。",
  },
};

export default texts;
