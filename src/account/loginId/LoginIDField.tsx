/*
 * Draws the box for a login ID together with the verdict on it. The box gets a first text but no
 * controlled value: changes go out through `onChange`, and the outcome comes back in `check`,
 * which supplies both the error and the mark.
 */
import { type ReactNode, useEffect, useRef } from "react";
import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import { TextField } from "@/ui/kit/fields/TextField";
import { Icon } from "@/ui/kit/icons/Icon";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import styles from "./loginId.module.css";
import type { LoginIdCheck } from "./loginIdCheck";

const MAX_LENGTH = 30;

/**
 * A running check goes first. With neither a check nor an accepted text there is no mark, and a
 * refusal is told by `error`.
 */
function markOf({ isChecking, accepted }: LoginIdCheck): ReactNode {
  if (isChecking) return <ActivityIndicator size={20} />;
  if (!accepted) return null;
  const label = translateText("LOGIN_ID_FREE");
  return <Icon name="checkmark-circle" label={label} className={styles.free} />;
}

interface LoginIDFieldProps {
  check: LoginIdCheck;
  onChange: (loginId: string) => void;
  /**
   * Just the text to start with. An empty string counts as none, so the example is shown as
   * placeholder.
   */
  defaultAccessID?: string;
  readOnly?: boolean;
}

/** Takes a login ID, and shows what the rules and the server say to it. */
export function LoginIDField({ check, onChange, defaultAccessID, readOnly }: LoginIDFieldProps) {
  const box = useRef<HTMLInputElement>(null);
  // Once, on mounting. `preventScroll` keeps the browser from moving the page to the box.
  useEffect(() => box.current?.focus({ preventScroll: true }), []);
  return (
    <>
      <TextField
        ref={box}
        label={translateText("LOGIN_ID")}
        placeholder={defaultAccessID ? "" : translateText("LOGIN_ID_EXAMPLE")}
        defaultValue={defaultAccessID}
        maxLength={MAX_LENGTH}
        readOnly={readOnly}
        autoCapitalize="none"
        autoCorrect="off"
        autoComplete="off"
        spellCheck={false}
        error={check.error}
        trailing={markOf(check)}
        className={styles.field}
        onChangeText={onChange}
      />
      <p className={styles.hint}>
        {translateText("MINIMUM_LOGIN_ID", globalState.loginIDMinimumLength)}
      </p>
    </>
  );
}
