/*
 * Lays out the fields for a group's name and description under its picture. The words live in the
 * parent: each keystroke hands up both of them, and the new ones come back as props. The fields
 * themselves only remember whether they have the focus, which decides if the count of characters
 * left is shown.
 */
import { useState } from "react";
import { translateText } from "@/core/texts";
import { GroupAvatar } from "@/ui/kit/avatar/Avatar";
import { TextArea } from "@/ui/kit/fields/TextArea";
import { TextField } from "@/ui/kit/fields/TextField";
import { ScrollArea } from "@/ui/kit/frame/Screen";
import styles from "./create.module.css";

/**
 * Used both as the field's maxLength and for the count beside it, so the two have to stay one
 * value: a name of 20 leaves 5.
 */
const MAX_NAME = 25;
const MAX_DESCRIPTION = 300;

export interface GroupWords {
  name: string;
  description: string;
}

interface DescriptionFieldProps {
  text: string;
  autoFocus?: boolean;
  onChange(text: string): void;
}

/**
 * Takes only the description, so it can stand without the name field.
 */
export function DescriptionField({ text, autoFocus, onChange }: DescriptionFieldProps) {
  // The count shows only during typing; it is hidden from screen readers, which would otherwise
  // meet a bare number.
  const [isDescribing, setDescribing] = useState(false);
  return (
    <div className={styles.description}>
      <TextArea
        autoFocus={autoFocus}
        aria-label={translateText("GROUP_DESC_PLACEHOLDER")}
        placeholder={translateText("GROUP_DESC_PLACEHOLDER")}
        value={text}
        maxLength={MAX_DESCRIPTION}
        rows={4}
        dir="auto"
        onFocus={() => setDescribing(true)}
        onBlur={() => setDescribing(false)}
        onChange={({ currentTarget }) => onChange(currentTarget.value)}
      />
      {isDescribing && <small aria-hidden>{MAX_DESCRIPTION - text.length}</small>}
    </div>
  );
}

interface NameFieldsProps extends GroupWords {
  /**
   * Gets both words even if one changed, so a parent can put them straight into its state.
   */
  onChange(words: GroupWords): void;
  /**
   * Left out where a group is edited; the name field is then given no handler for the submit key.
   */
  onSubmit?: () => void;
}

/** A group's name and description, as they are given and as they are changed. */
function NameFields({ name, description, onChange, onSubmit }: NameFieldsProps) {
  // Besides this, the name field asks for the focus only when the name is empty, so a group that
  // has a name doesn't open in mid-edit.
  const [isNaming, setNaming] = useState(false);
  return (
    <>
      <TextField
        label={translateText("GROUP_NAME_PLACEHOLDER")}
        value={name}
        maxLength={MAX_NAME}
        autoCapitalize="words"
        autoFocus={!name}
        dir="auto"
        trailing={isNaming && <small aria-hidden>{MAX_NAME - name.length}</small>}
        className={styles.name}
        onFocus={() => setNaming(true)}
        onBlur={() => setNaming(false)}
        onChangeText={(text) => onChange({ name: text, description })}
        {...(onSubmit && { onSubmitEditing: onSubmit })}
      />
      <DescriptionField
        text={description}
        onChange={(text) => onChange({ name, description: text })}
      />
    </>
  );
}

export function NamePage(props: NameFieldsProps) {
  return (
    <ScrollArea className={styles.names}>
      <GroupAvatar size={96} className={styles.picture} />
      <NameFields {...props} />
    </ScrollArea>
  );
}
