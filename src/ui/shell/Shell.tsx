import { ActionSheetHost } from "@/ui/kit/hosts/ActionSheetHost";
import { AlertHost } from "@/ui/kit/hosts/AlertHost";
import { ToastHost } from "@/ui/kit/hosts/ToastHost";
import { ModalComponents } from "./modals/ModalComponents";
import { AppNavigation } from "./navigation/AppNavigation";
import { AppSpinnerComponent } from "./overlays/AppSpinnerComponent";
import { CallHeaderComponent } from "./overlays/CallHeaderComponent";
import { useIsCallMinimised } from "./overlays/useIsCallMinimised";
import styles from "./Shell.module.css";

/** The screens, and the hosts that any code can ask for a modal, an alert or a wait. */
export function Shell() {
  return (
    <div className={styles.shell}>
      {useIsCallMinimised() && <CallHeaderComponent />}
      <AppNavigation />
      <ModalComponents />
      <AppSpinnerComponent />
      <ActionSheetHost />
      <AlertHost />
      <ToastHost />
    </div>
  );
}
