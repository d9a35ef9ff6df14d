/*
 * Lays out the mission statement as one scrolling page of translated texts. The parts that repeat
 * come from two lists of text keys, while headings and single paragraphs are named in the markup.
 * The page keeps no state, and its back button leaves through useLeave.
 */
import { type TextKey, translateText as text } from "@/core/texts";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Logo } from "@/ui/kit/marks/Brand";
import { useLeave } from "@/ui/shell/navigation/place";
import styles from "./mission.module.css";

/**
 * Shown in this order, one paragraph each. A key also identifies its paragraph to React, so it may
 * stand here only once.
 */
const PURPOSES = ["MISSION_TEXT", "PURPOSE_TWO", "PURPOSE_THREE", "PURPOSE_FOUR_ONE"] as const;

/**
 * Pairs of who is meant, set in bold, and why. The first of each pair must be unique, since it
 * identifies the paragraph; the declared type makes the compiler check both keys.
 */
const PEOPLE: readonly (readonly [TextKey, TextKey])[] = [
  ["JOURNALIST", "MISSION_STATEMENT_SIX"],
  ["FAMILIES", "FAMILIES_DESC"],
  ["BUSINESSES", "PROFESSIONALS_DESC"],
  ["BUSINESS_OWNERS", "BUSINESS_OWNERS_DESC"],
  ["CELEBRITIES", "CELEBRITIES_DESC"],
  ["CITIZENS", "CITIZENS_DESC"],
  ["BUYERS_SELLERS", "BUYERS_SELLERS_DESC"],
  ["NETWORKING", "NETWORKING_DESC"],
];

export function MissionStatement() {
  const leave = useLeave();
  // tabIndex 0 puts the scrolling area in the tab order, so that a long text without controls can
  // be reached and scrolled from the keyboard.
  return (
    <Screen>
      <SettingHeaderComponent title={text("MISSION_STATEMENT")} onBack={leave} />
      <ScrollArea tabIndex={0} className={styles.statement}>
        <Logo size={60} className={styles.logo} />
        <h2>{text("OUR_MISSON")}</h2>
        <p className={styles.mission}>
          {text("MISSION_STATEMENT_TEXT_NEW_2")} <b>{text("MISSION_CLOSING_PHRASE")}</b>
        </p>
        <h2>{text("PURPOSE")}</h2>
        {PURPOSES.map((key) => (
          <p key={key}>{text(key)}</p>
        ))}
        <h3>{text("MISSION_STATEMENT_FIVE")}</h3>
        {PEOPLE.map(([who, why]) => (
          <p key={who}>
            <b>{text(who)}</b>
            <br />
            {text(why)}
          </p>
        ))}
        <h4>{text("ABUSE_OF_PLATFORM")}</h4>
        <p>{text("ILLEGAL_USE_DESC")}</p>
        <p className={styles.welcome}>{text("WELCOME_YARVO_TEXT")}</p>
      </ScrollArea>
    </Screen>
  );
}
