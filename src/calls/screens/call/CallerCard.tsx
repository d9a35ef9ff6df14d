/*
 * Shows one person's portrait, name and number, with a further line for special numbers. The
 * compact form serves video calls and short windows, the tall one has rings around the portrait.
 */
import type { CallPerson } from "@/calls/currentCall";
import { isSpecialNumber } from "@/core/helpers/people";
import { translateText } from "@/core/texts";
import { classNames } from "@/ui/kit/classNames";
import { Icon } from "@/ui/kit/icons/Icon";
import { formatNumber } from "@/wire/numbers";
import styles from "./caller.module.css";
import { Portrait } from "./Portrait";
import { nameOf } from "./phrases";

interface CallerCardProps {
  person: CallPerson;
  /** Over a picture: small, with the texts beside it. */
  isCompact?: boolean;
  /** Where the person is seen, the picture says so. */
  isMuted?: boolean;
}

/** Who is on the other end. */
export function CallerCard({ person, isCompact, isMuted }: CallerCardProps) {
  // A contact goes by userName, anybody else by userAlias, and an empty alias falls back to
  // userName.
  const name = nameOf(person);
  const avatar = <Portrait person={person} size={isCompact ? 60 : 90} className={styles.avatar} />;
  // The muted mark exists only in the tall form, so isMuted has no effect together with isCompact.
  // In a video call between two, OffMarks puts that mark on the picture instead.
  return (
    <div className={classNames(styles.caller, !isCompact && styles.tall)}>
      {isCompact ? (
        avatar
      ) : (
        <span className={styles.rings}>
          {avatar}
          {isMuted && (
            <Icon
              name="mic-off"
              size={20}
              label={translateText("MICROPHONE_IS_OFF")}
              className={styles.muted}
            />
          )}
        </span>
      )}
      <div className={styles.texts}>
        <h1 className={styles.name}>{name}</h1>
        <p className={classNames(styles.number, "quon")}>
          {translateText("QUON_LINE", formatNumber(person.userNumber))}
        </p>
        {isSpecialNumber(person.userNumber, true) && (
          <p className={styles.official}>{translateText("OFFICIAL_YARVO_ACCOUNT")}</p>
        )}
      </div>
    </div>
  );
}
