import { type ReactNode, useEffect, useState } from "react";
import { inBackground } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { savePicture } from "@/services/files/saving";
import { sharePicture } from "@/services/links/sharing";
import { attempt } from "@/ui/kit/attempt";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import { useBlobAddress } from "@/ui/kit/useBlobAddress";
import styles from "./card.module.css";
import { type CardContent, drawCard } from "./drawCard";

/** Undefined while there is no link, or while the card is being drawn for a new one. */
export function useCardPicture(card: CardContent): Blob | undefined {
  const content = JSON.stringify(card);
  const [drawn, setDrawn] = useState<{ content: string; picture: Blob }>();
  useEffect(() => {
    const wanted: CardContent = JSON.parse(content);
    if (!wanted.link) return;
    let isCurrent = true;
    const drawing = drawCard(wanted).then((picture) => isCurrent && setDrawn({ content, picture }));
    inBackground("Drawing a card", drawing);
    return () => {
      isCurrent = false;
    };
  }, [content]);
  return drawn?.content === content ? drawn.picture : undefined;
}

interface QrCardProps {
  picture: Blob | undefined;
  label: string;
  /** There will be no code: says so in place of the spinner. */
  failure?: ReactNode;
}

export function QrCard({ picture, label, failure }: QrCardProps) {
  const address = useBlobAddress(picture);
  if (address)
    return <img className={styles.card} src={address} alt={label} data-testid="qrCard" />;
  return <div className={styles.card}>{failure ?? <ActivityIndicator size={40} />}</div>;
}

interface PassOnProps {
  picture: Blob | undefined;
  fileName: string;
  /** Shared along with the picture. */
  text: string;
  /** In place of "Save". */
  children?: ReactNode;
}

/** What can't stand in a file's name, and what would hide the file or be too long. */
function safeName(name: string): string {
  return name
    .replace(/[\p{Cc}\\/:*?"<>|]+/gu, "-")
    .replace(/^\.+/, "")
    .slice(0, 80);
}

/** Shares the card, or saves it. */
export function PassOnButtons({ picture, fileName, text, children }: PassOnProps) {
  const [isSharing, setSharing] = useState(false);
  const file = picture && new File([picture], `${safeName(fileName)}.jpg`, { type: picture.type });

  async function share(): Promise<void> {
    if (!file) return;
    setSharing(true);
    await attempt("Sharing a card", () => sharePicture(file, text));
    setSharing(false);
  }

  return (
    <div className={styles.buttons}>
      <AppButton
        iconName="Share-01"
        showLoader={isSharing}
        disabled={!file}
        onClick={() => void share()}
      >
        {translateText("SHARE")}
      </AppButton>
      {children ?? (
        <AppButton
          variant="soft"
          iconName="Save-01"
          disabled={!file}
          onClick={() => file && inBackground("Saving a card", savePicture(file))}
        >
          {translateText("SAVE")}
        </AppButton>
      )}
    </div>
  );
}
