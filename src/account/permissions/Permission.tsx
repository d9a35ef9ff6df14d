/*
 * Shows the page that asks for notifications and then leads on: to the avatar page after a
 * sign-up, otherwise to the loading page or straight to the messages. The page answers with ALLOW
 * or SKIP. A SKIP first puts the question once more in an alert, and then both answers take the
 * same way through goOn, which resets the navigation.
 */
import { useEffect } from "react";
import { alertService } from "@/core/alerts";
import { inBackground, tolerate } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import { syncLoadingState } from "@/core/store";
import { translateText } from "@/core/texts";
import { getChatsForActiveTab } from "@/messaging/chats/tabs";
import { createDrirectory } from "@/services/files/folders";
import { PushNotificationService } from "@/services/push/pushNotificationService";
import { addScreenLogToServer } from "@/services/server/activity";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { NotificationComponent } from "./NotificationComponent";

interface PermissionParams {
  isFromRegister?: boolean;
  /** True unless given. */
  hasConversations?: boolean;
}

declare module "@/core/navigation" {
  interface RouteParams {
    permission: PermissionParams | undefined;
  }
}

async function goOn({ isFromRegister, hasConversations = true }: PermissionParams): Promise<void> {
  globalState.isFromStart = true;
  // A sign-up wins over hasConversations: neither the loading state is touched nor a chat read.
  if (isFromRegister) return navigationEmit({ type: "reset", routeName: Screens.AvatarScreen });
  // Settled before the chats are read and before the move, so the loading state is right by the
  // time the next page opens.
  if (hasConversations) syncLoadingState.expect();
  else syncLoadingState.reset();
  const reading = getChatsForActiveTab(globalState.activeTab);
  const chats = await tolerate("Reading the first chats", reading);
  navigationEmit({
    type: "reset",
    routeName: hasConversations ? Screens.syncLoading : Screens.messages,
    params: { isFromLogin: true, chats },
  });
}

async function askOnceMore(): Promise<void> {
  const isAllowed = await alertService.ask({
    title: translateText("NOTIFICATION"),
    message: translateText("NOTIFICATIONS_NOT_ENABLED_TEXT"),
    confirmText: translateText("ALLOW"),
    cancelText: translateText("NOT_NOW"),
  });
  if (isAllowed) await PushNotificationService.init();
}

/** Asks for notifications at the end of a sign-up or a sign-in. */
export function Permission({ params = {} }: ScreenProps<"permission">) {
  useEffect(() => {
    void addScreenLogToServer("IOS_NOTIFICATION_PERMISSION_SCREEN");
    inBackground("Making the media folder", createDrirectory());
  }, []);

  async function answer(action: "ALLOW" | "SKIP"): Promise<void> {
    // NOT_NOW in the second question leads on as well: nobody has to allow notifications to get
    // past this page.
    if (action === "SKIP") await askOnceMore();
    await goOn(params);
  }

  return <NotificationComponent isFromLogin onPress={(action) => void answer(action)} />;
}
