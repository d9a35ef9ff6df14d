/*
 * Lists the Vietnamese account questions, collection names and texts for mailed codes, returned
 * for "vi".
 */
import type { ServerTexts } from "./en";

/**
 * placeOfQuestion compares strings without normalising them. An accented letter typed as one
 * character and the same letter built from a base and combining marks look alike but don't match,
 * so an edit in the other form turns a known question into place 0.
 */
const texts: ServerTexts = {
  questions: [
    "Thú cưng đầu tiên của bạn tên gì?",
    "Người thầy hoặc cô bạn quý nhất tên gì?",
    "Bạn thân nhất thời thơ ấu của bạn sống ở đường nào?",
    "Hồi nhỏ bạn có biệt danh gì?",
    "Buổi hòa nhạc đầu tiên bạn đi xem là gì?",
    "Chuyến đi nước ngoài đầu tiên của bạn là đến đâu?",
    "Món ăn đầu tiên bạn học nấu là gì?",
    "Bạn đã đọc cuốn sách nào nhiều lần nhất?",
    "Món đồ chơi bạn thích nhất tên gì?",
    "Hồi nhỏ bạn muốn lớn lên làm gì?",
  ],
  names: {
    Friends: "Bạn bè",
    Bubbles: "Bong bóng lời thoại",
    Cats: "Mèo",
    "Every day": "Mỗi ngày",
    Days: "Ngày",
    Words: "Từ ngữ",
    Wallpapers: "Hình nền",
    Engraved: "Tranh khắc",
    Doodles: "Hình vẽ vui",
    Calm: "Yên bình",
    Art: "Nghệ thuật",
    Recent: "Gần đây",
  },
  mail: {
    recoveryEmail: "Xác nhận email khôi phục của bạn",
    recovery: "Lấy lại tài khoản của bạn",
    twoStepEmail: "Bật xác minh hai bước",
    secondStep: "Hoàn tất đăng nhập",
    newPin: "Xác nhận mã PIN mới của bạn",
    enterCode: "Nhập mã này vào Yarvo:",
    notAskedFor: "Nếu bạn không yêu cầu mã này, hãy bỏ qua email.",
  },
};

export default texts;
