/*
 * Lists fixed categories of tutorials and opens a modal with the videos of the one that is tapped.
 * The tutorials live in the store; a hook reads them there and fetches them when there are none.
 * Until that fetch settles, a progress mark stands where the list will be.
 */
import { useEffect, useState } from "react";
import { apiService } from "@/api";
import { inBackground } from "@/core/debugLog";
import { emitModalData } from "@/core/modals";
import { appStore, setTutorials, useAppSelector } from "@/core/store";
import { type TextKey, translateText } from "@/core/texts";
import type { IconName } from "@/ui/kit/icons/Icon";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import { Block, SettingListItem } from "@/ui/kit/rows/SettingListItem";
import { SettingPage } from "../page/SettingPage";
import styles from "./help.module.css";

/**
 * The name is compared with a tutorial's category after that is trimmed and put in lower case, so
 * " Chats " belongs to "chats". A name written with a capital here would match nothing. It is also
 * the row's key and must be unique.
 */
interface Category {
  name: string;
  text: TextKey;
  detail: TextKey;
  icon: IconName;
}

const CATEGORIES: readonly Category[] = [
  {
    name: "features",
    text: "BASIC_FEATURES",
    detail: "BASIC_FEATURES_DESCRIPTION",
    icon: "BasicFeatureIcon",
  },
  { name: "chats", text: "CHATS", detail: "CHATS_DESCRIPTION", icon: "Chaticon" },
  { name: "calling", text: "CALLING", detail: "CALLING_DESCRIPTION", icon: "CallingIcon" },
  { name: "settings", text: "SETTINGS", detail: "SETTINGS_DESCRIPTION", icon: "SettingsIcon" },
  { name: "privacy", text: "PRIVACY", detail: "PRIVACY_DESCRIPTION", icon: "PrivacyIcon" },
];

/** Fetched once a run, and again at the next opening after a failure. */
function useTutorials() {
  const tutorials = useAppSelector((state) => state.tutorials);
  // Looked at on mounting only. An empty answer from the server leaves the store empty, so the
  // next opening asks again, just as after a failure.
  const [isLoading, setLoading] = useState(tutorials.length === 0);
  useEffect(() => {
    // The effect runs once more when loading ends, and stops here instead of fetching twice.
    if (!isLoading) return;
    const loading = apiService
      .getTutorials()
      .then((list) => void appStore.dispatch(setTutorials(list)))
      .finally(() => setLoading(false));
    // A failure ends the waiting too and is passed on to here. The categories then appear all the
    // same, and each opens with an empty list.
    inBackground("Loading the tutorials", loading);
  }, [isLoading]);
  return { tutorials, isLoading };
}

export function TutorialsScreen() {
  const { tutorials, isLoading } = useTutorials();
  return (
    <SettingPage title="TUTORIALS" icon="BulbIcon" lead="TUTORIAL_SECTION">
      {isLoading ? (
        <ActivityIndicator className={styles.waiting} />
      ) : (
        <Block title={translateText("EXPLORE")}>
          {CATEGORIES.map(({ name, text, detail, icon }) => (
            <SettingListItem
              key={name}
              iconName={icon}
              text={translateText(text)}
              detail={translateText(detail)}
              onClick={() =>
                emitModalData("TutorialVideosModal", true, {
                  videos: tutorials.filter(
                    ({ category }) => category.trim().toLowerCase() === name,
                  ),
                })
              }
            />
          ))}
        </Block>
      )}
    </SettingPage>
  );
}
