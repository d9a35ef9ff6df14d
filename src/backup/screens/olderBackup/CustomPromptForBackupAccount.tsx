/*
 * A password dialog that keeps no state of its own: what is typed goes out through the two setters
 * and comes back as props, so the caller decides when it is cleared. The OK button and the Enter
 * key share one submit function, and comparing the two passwords is left to the caller's onSubmit.
 */
import { translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { TextField } from "@/ui/kit/fields/TextField";
import { Dialog } from "@/ui/kit/layers/Dialog";
import styles from "./olderBackup.module.css";

interface PromptProps {
  visible: boolean;
  title: string;
  message: string;
  password: string;
  confirmPassword: string;
  setPassword(password: string): void;
  setConfirmPassword(password: string): void;
  /**
   * With the second field shown, Enter in the first one does nothing, so a new password isn't sent
   * off before it has been repeated.
   */
  showConfirmPassword: boolean;
  isBusy?: boolean;
  onCancel(): void;
  onSubmit(): void;
}

/** Asks for a password, or with `showConfirmPassword` for a new one. */
export function CustomPromptForBackupAccount(prompt: PromptProps) {
  // Enter doesn't pass through the button, so the busy check sits here, where it stops a second
  // submit from either way in.
  const submit = () => prompt.isBusy || prompt.onSubmit();
  return (
    <Dialog
      open={prompt.visible}
      insistent
      label={prompt.title}
      title={prompt.title}
      message={prompt.message}
      onClose={prompt.onCancel}
      buttons={
        <>
          <AppButton variant="soft" onClick={prompt.onCancel}>
            {translateText("CANCEL")}
          </AppButton>
          <AppButton showLoader={prompt.isBusy} onClick={submit}>
            {translateText("OK")}
          </AppButton>
        </>
      }
    >
      <div className={styles.fields}>
        <TextField
          autoFocus
          type="password"
          label={translateText("PASSWORD")}
          value={prompt.password}
          onChangeText={prompt.setPassword}
          onSubmitEditing={prompt.showConfirmPassword ? undefined : submit}
        />
        {prompt.showConfirmPassword && (
          <TextField
            type="password"
            label={translateText("BACKUP_DB_CONFIRM_PASSWORD")}
            value={prompt.confirmPassword}
            onChangeText={prompt.setConfirmPassword}
            onSubmitEditing={submit}
          />
        )}
      </div>
    </Dialog>
  );
}

/** The prompt as a screen has nothing to ask. */
export const EmptyPrompt = () => null;
