import { useIsInSupportTeam } from "@/core/state/supportTeam";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";
import type { Composer } from "../composer/composer";
import { hasText, withText } from "../composer/composition";
import { useChat } from "../session/context";
import styles from "./footer.module.css";

interface Template {
  label: string;
  text: string;
}

/** These texts are in the customer's language, whatever the app's. */
const WELCOMES: readonly Template[] = [
  { label: "Welcome English", text: "Welcome to Yarvo support. How can we help?" },
  { label: "欢迎", text: "欢迎联系 Yarvo 客服。请问有什么可以帮您？" },
];

/** For the desk that only says where to turn. */
const REFERRALS: readonly Template[] = [
  { label: "Contact 888", text: "Please write to Yarvo support at Quon 888 000 000." },
  { label: "联络 888", text: "请联络 Yarvo 客服，Quon：888 000 000。" },
];

/** Ready answers, for the accounts of the support team only. */
export function SupportTemplates({ composer }: { composer: Composer }) {
  const me = useChat((state) => state.me);
  if (!useIsInSupportTeam(me)) return null;
  /** Below what is written already. */
  function add(text: string): void {
    const written = composer.get();
    const whole = hasText(written) ? `${written.value}\n${text}` : text;
    composer.write(withText(written, whole, whole.length));
  }
  const templates = me === OFFICIAL_NUMBERS.support ? REFERRALS : WELCOMES;
  return (
    <div className={styles.templates}>
      {templates.map(({ label, text }) => (
        <AppButton key={label} variant="soft" compact onClick={() => add(text)}>
          {label}
        </AppButton>
      ))}
    </div>
  );
}
