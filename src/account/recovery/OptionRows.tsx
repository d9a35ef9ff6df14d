/*
 * Four rows that differ only in icon and translated label; the caller supplies the rest of the
 * SettingListItem props, such as the click handler.
 */
import type { ComponentProps } from "react";
import { translateText } from "@/core/texts";
import { SettingListItem } from "@/ui/kit/rows/SettingListItem";

/**
 * Without text and iconName, because each row spreads these props last: a value passed under
 * either name would replace the row's own.
 */
type RowProps = Omit<ComponentProps<typeof SettingListItem>, "text" | "iconName">;

/** The ways to prove that an account is one's own, as rows to choose from. */
export function EmailRow(row: RowProps) {
  return <SettingListItem iconName="Email-01" text={translateText("EMAIL")} {...row} />;
}

export function QuestionsRow(row: RowProps) {
  const text = translateText("SECURITY_QUESTIONS");
  return <SettingListItem iconName="Question-01" text={text} {...row} />;
}

export function PasswordRow(row: RowProps) {
  return <SettingListItem iconName="ChangePassword" text={translateText("PASSWORD")} {...row} />;
}

export function PhraseRow(row: RowProps) {
  return <SettingListItem iconName="Phrase-01" text={translateText("SECURITY_PHRASE")} {...row} />;
}
