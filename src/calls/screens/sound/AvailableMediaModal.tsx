/*
 * Lists the audio routes it is given, marks the current one, and on a tap asks for the new route
 * and closes. It holds no state of its own: routes and selection come in as props, and the wording
 * and icons come from the routes module.
 */
import { isSameRoute } from "@/calls/callKeep";
import { setRoute } from "@/calls/controls";
import { inBackground } from "@/core/debugLog";
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import type { AudioRoute } from "@/device";
import { Icon } from "@/ui/kit/icons/Icon";
import { ListRow } from "@/ui/kit/rows/ListRow";
import { iconOf, textsOf } from "./routes";
import styles from "./sound.module.css";

/**
 * Adds this modal's props to the shared ModalProps, from which PropsOfModal takes them by the
 * modal's name.
 */
declare module "@/core/modals" {
  interface ModalProps {
    AvailableMediaModal: {
      audioRoutes: readonly AudioRoute[];
      selected: AudioRoute | null;
      onClose(): void;
    };
  }
}

/** Where a call can be heard. */
export function AvailableMediaModal(props: PropsOfModal<"AvailableMediaModal">) {
  function choose(route: AudioRoute): void {
    // The modal closes at once and doesn't wait for the route to change.
    inBackground("Choosing where a call is heard", setRoute(route));
    props.onClose();
  }
  return (
    <>
      <h2 className={styles.title}>{translateText("AUDIO_OUTPUT")}</h2>
      {props.audioRoutes.map((route) => {
        const isSelected = isSameRoute(props.selected, route);
        // Needs the whole list, since a speaker goes by its own name only when there is another
        // one.
        const { title, subtitle } = textsOf(route, props.audioRoutes);
        return (
          <ListRow
            key={`${route.type} ${route.name}`}
            className={styles.row}
            aria-pressed={isSelected}
            leading={
              <span className={styles.badge}>
                <Icon name={iconOf(route)} size={20} />
              </span>
            }
            title={title}
            subtitle={subtitle}
            marks={isSelected && <Icon name="check" size={22} />}
            onClick={() => choose(route)}
          />
        );
      })}
    </>
  );
}
