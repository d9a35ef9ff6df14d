import type { ComponentType } from "react";
import { ExpectedError } from "@/wire/expected";
import { shellPorts } from "../ports";

interface Lazy<View> {
  /** There once `load` has resolved, so that a second opening draws at once. */
  loaded?: View;
  load(): Promise<View>;
}

export type LazyView<Props> = Lazy<ComponentType<Props>>;

export class ViewLoadError extends ExpectedError {
  override readonly name = "ViewLoadError";
}

/** A view of the start, which is drawn before the engines are there. */
export function startView<View>(fetchView: () => Promise<View>): Lazy<View> {
  const view: Lazy<View> = {
    async load() {
      try {
        view.loaded = await fetchView();
        return view.loaded;
      } catch (cause) {
        throw new ViewLoadError(`A view did not load: ${String(cause)}`, { cause });
      }
    },
  };
  return view;
}

/** The export `name` of a module that loads when it is first shown, with every room wired. */
export function lazyView<Exports, Name extends keyof Exports>(
  fetchModule: () => Promise<Exports>,
  name: Name,
): Lazy<Exports[Name]> {
  return startView(async () => {
    const [exports] = await Promise.all([fetchModule(), shellPorts.loadEngines()]);
    return exports[name];
  });
}
