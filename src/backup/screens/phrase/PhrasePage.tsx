/*
 * The common frame of the phrase pages: header, optional texts, the caller's content and a single
 * button. It holds no state and decides nothing itself; the caller says when the button works and
 * what it does.
 */
import type { ReactNode } from "react";
import { type TextKey, translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Icon } from "@/ui/kit/icons/Icon";
import styles from "./phrase.module.css";

/**
 * Texts are passed as keys and translated here, so callers mustn't translate them first. An
 * optional text left out takes its whole element with it, and for the warning the icon too.
 */
interface PhrasePageProps {
  header: TextKey;
  title?: TextKey;
  subtitle?: TextKey;
  /** What the recovery phrase is no help for. */
  limit?: TextKey;
  warning?: TextKey;
  button: TextKey;
  /**
   * The only thing that disables the button. isBusy reaches just its loader, so a caller that
   * wants it disabled during work must say so here, as the page with a new phrase does while
   * saving.
   */
  canGoOn: boolean;
  isBusy?: boolean;
  onBack?: () => void;
  onContinue(): void;
  children: ReactNode;
}

/** A page about the recovery phrase: what it is for, what to mind, and one way on. */
export function PhrasePage(page: PhrasePageProps) {
  return (
    <Screen>
      <SettingHeaderComponent title={translateText(page.header)} onBack={page.onBack} />
      <ScrollArea className={styles.page}>
        {page.title && <h2>{translateText(page.title)}</h2>}
        {page.subtitle && <p className="secondary">{translateText(page.subtitle)}</p>}
        {page.limit && <p className="secondary">{translateText(page.limit)}</p>}
        {page.warning && (
          <p className={styles.warning}>
            <Icon name="warning" />
            {translateText(page.warning)}
          </p>
        )}
        {page.children}
        <AppButton
          className={styles.continue}
          data-testid="phrasePage_continue"
          disabled={!page.canGoOn}
          showLoader={page.isBusy}
          onClick={page.onContinue}
        >
          {translateText(page.button)}
        </AppButton>
      </ScrollArea>
    </Screen>
  );
}
