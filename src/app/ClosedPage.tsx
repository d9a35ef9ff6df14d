import { translateText } from "@/core/texts";
import { device } from "@/device";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { AppWindow } from "@/ui/kit/layers/AppWindow";
import { NoticePage } from "@/ui/shell/views/NoticePage";

/** A page can't close its window, so this stands where the app was. */
export function ClosedPage() {
  return (
    <AppWindow>
      <NoticePage icon="lock-closed" text={translateText("APP_CLOSED")} data-testid="appClosed">
        <AppButton compact onClick={() => device.screen.restart()}>
          {translateText("OPEN_APP_AGAIN")}
        </AppButton>
      </NoticePage>
    </AppWindow>
  );
}
