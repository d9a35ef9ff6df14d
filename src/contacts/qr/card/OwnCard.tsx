import type { ReactNode } from "react";
import { useOwnRecord } from "@/core/corvel";
import { translateText } from "@/core/texts";
import { textWithOwnCode } from "@/services/links/sharing";
import { formatNumber } from "@/wire/numbers";
import type { OwnLink } from "../useOwnLink";
import type { CardContent } from "./drawCard";
import { PassOnButtons, QrCard, useCardPicture } from "./QrCard";

interface OwnCardProps extends OwnLink {
  /** What stands over the code; missing while it loads. */
  top: Pick<CardContent, "title" | "portrait"> | undefined;
  /** Without the Quon, which is added to the name. */
  fileName: string;
  /** In place of "Save". */
  children?: ReactNode;
}

/** One's own name, Quon and code, to be scanned, sent or saved. */
export function OwnCard({ link, failure, top, fileName, children }: OwnCardProps) {
  const user = useOwnRecord();
  const name = user.userName ?? "";
  const quon = formatNumber(user.userNumber ?? "");
  const picture = useCardPicture({ ...top, link: top ? link : "", name, quon });
  return (
    <>
      <QrCard picture={picture} label={translateText("QR_CODE_OF", name, quon)} failure={failure} />
      <PassOnButtons
        picture={picture}
        fileName={`${fileName}_${user.userNumber}`}
        text={textWithOwnCode(link)}
      >
        {children}
      </PassOnButtons>
    </>
  );
}
