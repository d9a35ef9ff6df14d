/*
 * Draws a browsable page of the kit's widgets into the page's root element. The chosen tab and the
 * search text live in one component: the tab picks which page component is drawn, and the text is
 * handed down to it, where the list of chats filters by it. Action sheets, alerts and toasts are
 * drawn by hosts beside the screen, so they outlast a change of tab. The device has to be
 * installed before drawing starts, because the starting theme is read from it.
 */
import "@/assets/styles/index.css";
import { StrictMode, useState } from "react";
import { createRoot } from "react-dom/client";
import { globalState } from "@/core/globalState";
import { applyTheme } from "@/core/theme/applyTheme";
import { device } from "@/device";
import { IconButton } from "../buttons/IconButton";
import { type FilterTab, MessageListFilters } from "../fields/MessageListFilters";
import { SearchBarComponent } from "../fields/SearchBarComponent";
import { Screen } from "../frame/Screen";
import { SettingHeaderComponent } from "../frame/SettingHeaderComponent";
import { ActionSheetHost } from "../hosts/ActionSheetHost";
import { AlertHost } from "../hosts/AlertHost";
import { ToastHost } from "../hosts/ToastHost";
import { AppWindow } from "../layers/AppWindow";
import { ControlsPage } from "./ControlsPage";
import { LayersPage } from "./LayersPage";
import { PicturesPage } from "./PicturesPage";
import { RowsPage } from "./RowsPage";
import { SettingsPage } from "./SettingsPage";

/**
 * The shorthand makes each component's own name its key, and PageName is derived from those keys.
 * A tab with an unknown key fails the type check, but a page left out of TABS doesn't: it just
 * can't be reached.
 */
const PAGES = { RowsPage, ControlsPage, SettingsPage, LayersPage, PicturesPage };
type PageName = keyof typeof PAGES;

const TABS: FilterTab<PageName>[] = [
  {
    key: "RowsPage",
    label: "Rows",
    unfilledIcon: "HomeMessageUnFilled",
    filledIcon: "HomeMessageFilled",
  },
  {
    key: "ControlsPage",
    label: "Controls",
    unfilledIcon: "HomeUnreadChatUnFilled",
    filledIcon: "HomeUnreadChatFilled",
  },
  {
    key: "SettingsPage",
    label: "Settings",
    unfilledIcon: "SettingBottom",
    filledIcon: "SettingSelected",
  },
  {
    key: "LayersPage",
    label: "Layers",
    unfilledIcon: "HomeRequestsUnFilled",
    filledIcon: "HomeRequestsFilled",
    showBadge: true,
  },
  {
    key: "PicturesPage",
    label: "Pictures",
    unfilledIcon: "favoriteUnFilled",
    filledIcon: "favoriteFilled",
  },
];

function Gallery() {
  const [page, setPage] = useState<PageName>("RowsPage");
  const [search, setSearch] = useState("");
  // Another tab means another component type, so React unmounts the old page and its state is
  // lost, while the search text stays.
  const Page = PAGES[page];
  return (
    <AppWindow>
      <Screen>
        <SettingHeaderComponent title="Kit" onBack={() => setPage("RowsPage")}>
          <IconButton name="addContact" label="Add contact" />
          <IconButton name="PlusIcon" label="New" variant="filled" />
        </SettingHeaderComponent>
        <SearchBarComponent onChangeText={setSearch} />
        <MessageListFilters tabs={TABS} selected={page} onTabSelect={setPage} />
        <Page search={search} />
      </Screen>
      <ActionSheetHost />
      <AlertHost />
      <ToastHost />
    </AppWindow>
  );
}

export function drawGallery(): void {
  const root = document.getElementById("root");
  if (!root) throw new Error("The page has no #root");
  // Stored and applied before the first render, so that no widget is drawn without a theme.
  globalState.theme = device.info.getSystemColorScheme();
  applyTheme(globalState.theme);
  createRoot(root).render(
    <StrictMode>
      <Gallery />
    </StrictMode>,
  );
}
