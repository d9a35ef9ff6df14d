/*
 * Draws a person's avatar at the size that the caller asks for.
 */
import type { CallPerson } from "@/calls/currentCall";
import { FirstCharComponent } from "@/ui/kit/avatar/Avatar";
import { classNames } from "@/ui/kit/classNames";
import styles from "./pictures.module.css";

interface PortraitProps {
  person: CallPerson;
  size: number;
  className?: string;
}

/** A stranger's call names him, and knows no more. */
export function Portrait({ person, size, className }: PortraitProps) {
  // The avatar gets a copy in which an empty alias is replaced by the name; the person passed in
  // stays as it was.
  return (
    <FirstCharComponent
      user={{ ...person, userAlias: person.userAlias || person.userName }}
      size={size}
      className={classNames(styles.portrait, className)}
    />
  );
}
