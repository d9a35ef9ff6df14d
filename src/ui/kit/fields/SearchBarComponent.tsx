import { type KeyboardEvent, type Ref, useImperativeHandle, useRef, useState } from "react";
import { isConcealing } from "@/core/appLock";
import { translateText } from "@/core/texts";
import { isForInputMethod } from "@/device/shared/inputMethod";
import { IconButton } from "../buttons/IconButton";
import { TextButton } from "../buttons/TextButton";
import { classNames } from "../classNames";
import { marksFocusedButton } from "../gestures/marksFocus";
import { Icon } from "../icons/Icon";
import styles from "./fields.module.css";

export interface SearchBarHandle {
  /** Empties the field and puts the keyboard away, without telling the owner. */
  resetSearchValue(): void;
}

interface SearchBarProps {
  placeholder?: string;
  onChangeText: (text: string) => void;
  /** The text was emptied by the cross or by "Cancel". Without it, `onChangeText` hears of that. */
  onClear?: () => void;
  onSubmitEditing?: () => void;
  onFocus?: () => void;
  handleCancelPress?: () => void;
  hideCancel?: boolean;
  autoFocus?: boolean;
  className?: string;
  "data-testid"?: string;
  ref?: Ref<SearchBarHandle>;
}

export function SearchBarComponent(props: SearchBarProps) {
  const { placeholder = translateText("SEARCH"), onClear = () => props.onChangeText("") } = props;
  const input = useRef<HTMLInputElement>(null);
  const [text, setText] = useState("");
  // Outlasts the focus: the person scrolls the hits with the keyboard away and can still cancel.
  const [isSearching, setSearching] = useState(false);

  function resetSearchValue(): void {
    setText("");
    setSearching(false);
    input.current?.blur();
  }
  useImperativeHandle(props.ref, () => ({ resetSearchValue }));

  function cancel(): void {
    resetSearchValue();
    onClear();
    props.handleCancelPress?.();
  }

  function onKeyDown(event: KeyboardEvent): void {
    if (isForInputMethod(event.nativeEvent)) return;
    if (event.key === "Enter") {
      props.onSubmitEditing?.();
      // The keyboard on a phone's screen covers half of what was found.
      if (matchMedia("(pointer: coarse)").matches) input.current?.blur();
    }
    if (event.key !== "Escape" || (props.hideCancel && !text)) return;
    event.preventDefault();
    cancel();
  }

  return (
    <search className={classNames(styles.searchRow, props.className)}>
      <div {...marksFocusedButton} className={styles.search}>
        <Icon name="search" />
        <input
          ref={input}
          type="search"
          enterKeyHint="search"
          autoComplete="off"
          autoCorrect="off"
          spellCheck={false}
          // biome-ignore lint/a11y/noAutofocus: only where the person has just asked to search
          autoFocus={props.autoFocus}
          aria-label={placeholder}
          placeholder={placeholder}
          data-testid={props["data-testid"]}
          value={text}
          onKeyDown={onKeyDown}
          onFocus={() => {
            setSearching(true);
            props.onFocus?.();
          }}
          onChange={({ target }) => {
            setText(target.value);
            // While concealing the app must look empty, so nothing is searched.
            if (!isConcealing()) props.onChangeText(target.value);
          }}
        />
        {text && (
          <IconButton
            name="Cross-01"
            label={translateText("CLEAR_SEARCH")}
            className={styles.clear}
            onClick={() => {
              setText("");
              onClear();
              input.current?.focus();
            }}
          />
        )}
      </div>
      {!props.hideCancel && (
        <div className={styles.cancel} inert={!isSearching} aria-hidden={!isSearching}>
          <div>
            <TextButton className={styles.cancelButton} onClick={cancel}>
              {translateText("CANCEL")}
            </TextButton>
          </div>
        </div>
      )}
    </search>
  );
}
