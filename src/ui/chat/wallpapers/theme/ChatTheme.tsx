/*
 * The screen on which bubble colours, wallpaper, dimming and, for all chats, the app theme are
 * tried out before saving. useThemeDraft holds the draft; the controls change it, and the
 * wallpaper and the sample chat are drawn from it, so a change shows at once. The looks are stored
 * only by save, which then tells the draft that they are the stored ones and reports to the person
 * or to callBack. With a chatId the screen works on one chat, without it on the looks of all
 * chats.
 */
import { toastFailure } from "@/api/tellFailure";
import { showMessage } from "@/core/alerts";
import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import type { ThemeName } from "@/core/theme/themeName";
import { withMainSpinner } from "@/services/device/spinner";
import { looksOf, saveForAllChats, saveForChat } from "@/services/wallpapers/choice";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { useLeave } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { type FriendFields, friendProfileFrom } from "@/wire/records/friend";
import { chooseWallpaper } from "../sheet/chooseWallpaper";
import { WallpaperPicture } from "../WallpaperPicture";
import { looksIn, reverted, withWallpaper } from "./draft";
import { SampleChat } from "./SampleChat";
import { ThemeControls } from "./ThemeControls";
import styles from "./theme.module.css";
import { useThemeDraft } from "./useThemeDraft";

declare module "@/core/navigation" {
  interface RouteParams {
    SelectWallpaper:
      | {
          /** The chat whose looks these are; without it, they are those of all chats. */
          chatId?: string;
          /**
           * Gives the sample chat its title; what is loaded and saved goes by chatId alone.
           */
          otherUser?: FriendFields;
          /** Hears the chosen app theme after each save for all chats. */
          callBack?(theme: ThemeName): void;
          /**
           * When set, the screen closes after a successful save.
           */
          fromThemePopupScreen?: true;
        }
      | undefined;
  }
}

export function ChatTheme({ params = {} }: ScreenProps<"SelectWallpaper">) {
  const { chatId = "", otherUser, callBack, fromThemePopupScreen } = params;
  const leave = useLeave();
  const { draft, change, cancel, onSaved, onPhotoRemoved } = useThemeDraft(chatId);
  // The draft keeps the dimmer apart from the wallpaper. Here they are joined, so the preview and
  // the save use the same shade.
  const looks = looksIn(draft);

  async function choose(): Promise<void> {
    const wallpaper = await chooseWallpaper(chatId, onPhotoRemoved);
    // The function gets the draft as it is when the modal closes, not as it was when the modal
    // opened. A cancelled choice changes nothing.
    if (wallpaper) change((last) => withWallpaper(last, wallpaper));
  }

  function reset(): void {
    // One chat goes back to the wallpaper of all chats; all chats go back to none.
    const { wallpaper } = chatId ? looksOf("") : { wallpaper: null };
    change((last) => reverted(last, wallpaper, chatId ? last.theme : globalState.theme));
  }

  async function save(theme: ThemeName): Promise<void> {
    try {
      // The looks carry wallpaper and colours but no theme; a theme leaves this screen only
      // through callBack below.
      await withMainSpinner(() => (chatId ? saveForChat(chatId, looks) : saveForAllChats(looks)));
    } catch (error) {
      // Returns before onSaved, so the draft still counts as changed and can be saved again.
      return toastFailure("Saving a chat theme", error, translateText("SETTINGS_NOT_SAVED"));
    }
    // From here on, cancelling goes back to these looks.
    onSaved(looks);
    // `callBack` tells the person whether the app takes the theme: during a call it doesn't.
    const applyTheme = chatId ? undefined : callBack;
    if (applyTheme) applyTheme(theme);
    else showMessage(translateText("THEME_CHANGE_SUCCESSFULLY"), "success");
    if (fromThemePopupScreen) leave?.();
  }

  // With unsaved changes, the first press on back drops them and stays on the screen. As cancel
  // also clears isChanged, the next press leaves.
  return (
    <Screen background="chat" data-theme={draft.theme}>
      {looks.wallpaper && <WallpaperPicture wallpaper={looks.wallpaper} />}
      <SettingHeaderComponent
        title={translateText("CHAT_THEME")}
        showText={draft.isChanged}
        onBack={draft.isChanged ? cancel : leave}
        className={styles.header}
      >
        <TextButton onClick={() => void save(draft.theme)}>{translateText("SAVE")}</TextButton>
      </SettingHeaderComponent>
      <SampleChat
        title={otherUser ? friendProfileFrom(otherUser).userName : translateText("ALL_CHATS")}
        colors={draft.colors}
      />
      <ThemeControls
        draft={draft}
        isForAll={!chatId}
        change={change}
        onChooseWallpaper={() => void choose()}
        onReset={reset}
      />
    </Screen>
  );
}
