/*
 * Offers the Korean account questions, collection names and texts for mailed codes under "ko".
 */
import type { ServerTexts } from "./en";

/**
 * "어릴 때 별명은?" gives place 4, the same as the English question about the nickname. Moving it would
 * make its number mean a different question in Korean than elsewhere.
 */
const texts: ServerTexts = {
  questions: [
    "처음 키운 반려동물의 이름은?",
    "가장 좋아한 선생님의 성함은?",
    "어릴 때 가장 친했던 친구가 살던 동네는?",
    "어릴 때 별명은?",
    "처음 가 본 콘서트는?",
    "처음 해외여행을 간 곳은?",
    "처음 배운 요리는?",
    "가장 여러 번 읽은 책은?",
    "가장 아끼던 장난감의 이름은?",
    "어릴 때 장래 희망은?",
  ],
  names: {
    Friends: "친구들",
    Bubbles: "말풍선",
    Cats: "고양이",
    "Every day": "매일",
    Days: "하루하루",
    Words: "한마디",
    Wallpapers: "배경화면",
    Engraved: "판화",
    Doodles: "낙서",
    Calm: "고요",
    Art: "아트",
    Recent: "최근",
  },
  mail: {
    recoveryEmail: "복구 이메일 확인",
    recovery: "계정 되찾기",
    twoStepEmail: "2단계 인증 켜기",
    secondStep: "로그인 마치기",
    newPin: "새 PIN 확인",
    enterCode: "Yarvo에 이 코드를 입력하세요:",
    notAskedFor: "요청한 적이 없다면 이 이메일을 무시하세요.",
  },
};

export default texts;
