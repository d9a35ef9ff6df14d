import { translateText } from "@/core/texts";
import type { LazyView } from "./lazyView";
import { NoticePage } from "./NoticePage";

function NotAvailable() {
  return (
    <NoticePage icon="info" text={translateText("NOT_AVAILABLE_YET")} data-testid="notBuilt" />
  );
}

/** Stands in the registries for whatever isn't built: a search for it lists what is left. */
export const notAvailable = {
  loaded: NotAvailable,
  load: async () => NotAvailable,
} satisfies LazyView<object>;
