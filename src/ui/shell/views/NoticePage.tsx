import { type ReactNode, use } from "react";
import { EmptyState } from "@/ui/kit/frame/EmptyState";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import type { IconName } from "@/ui/kit/icons/Icon";
import styles from "./NoticePage.module.css";
import { PlaceContext } from "./placeContext";

interface NoticePageProps {
  icon: IconName;
  text: string;
  "data-testid": string;
  /** At most one button. */
  children?: ReactNode;
}

/** One line in place of a screen, a tab or a modal, with the way back that its place has. */
export function NoticePage(notice: NoticePageProps) {
  const { kind, leave } = use(PlaceContext);
  if (kind === "sheet") return <EmptyState {...notice} />;
  return (
    <Screen className={styles.page}>
      <SettingHeaderComponent hideBorder onBack={leave} />
      <EmptyState {...notice} className={styles.notice} />
    </Screen>
  );
}
