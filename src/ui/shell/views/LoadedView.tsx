import { Component, type ReactNode, use, useEffect, useReducer, useState } from "react";
import { socketState } from "@/core/state/socket";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { shellPorts } from "../ports";
import { type LazyView, ViewLoadError } from "./lazyView";
import { NoticePage } from "./NoticePage";
import { PlaceContext, whileIs } from "./placeContext";
import { drawCalmly } from "./useDrawnCalmly";

interface BoundaryState {
  failure?: { error: unknown };
  /** It was tried again with a line, so trying once more would find the same. */
  hasTriedAgain?: boolean;
}

class Boundary extends Component<{ children: ReactNode }, BoundaryState> {
  override state: BoundaryState = {};

  static getDerivedStateFromError(error: unknown): BoundaryState {
    return { failure: { error } };
  }

  override componentDidCatch(): void {
    shellPorts.hideSplash();
  }

  private get isNotLoaded(): boolean {
    return this.state.failure?.error instanceof ViewLoadError;
  }

  private readonly tryAgain = () => {
    // The server may no longer have the file, but a newer release.
    if (this.isNotLoaded && this.state.hasTriedAgain) return void device.screen.restart();
    const hasLine = device.network.isConnected() && socketState.get() !== "connecting";
    this.setState({ failure: undefined, hasTriedAgain: hasLine });
  };

  override render(): ReactNode {
    if (!this.state.failure) return this.props.children;
    const text = translateText(this.isNotLoaded ? "SCREEN_NOT_LOADED" : "SCREEN_FAILED");
    return (
      <NoticePage icon="warning" text={text} data-testid="screenFailed">
        <AppButton compact onClick={this.tryAgain}>
          {translateText("TRY_AGAIN")}
        </AppButton>
      </NoticePage>
    );
  }
}

interface LoadedViewProps<Props> {
  view: LazyView<Props>;
  props: Props;
  /** Drawn with the view, never before it. */
  children?: ReactNode;
  /** Drawn until the view is. */
  meanwhile?: ReactNode;
}

interface LoadingProps {
  view: { load(): Promise<unknown> };
  onLoaded(): void;
  onFailed(error: unknown): void;
  children: ReactNode;
}

/**
 * Whoever goes back before a view is there never sees it begin: its first act may be to open a
 * sheet, which would then lie over the page before.
 */
function Loading({ view, onLoaded, onFailed, children }: LoadingProps) {
  const { isRemoved, isOverLock } = use(PlaceContext);
  useEffect(() => {
    function load(): () => void {
      let isWanted = true;
      let callOff = () => {};
      function draw(): void {
        if (!isWanted) return;
        if (isOverLock) onLoaded();
        else callOff = drawCalmly(onLoaded);
      }
      view.load().then(draw, (error: unknown) => isWanted && onFailed(error));
      return () => {
        isWanted = false;
        callOff();
      };
    }
    return whileIs(isRemoved, false, load);
  }, [view, isRemoved, isOverLock, onLoaded, onFailed]);
  return children;
}

// Not Suspense: it holds back what has loaded for up to 300 ms, which a finger feels.
function WhenLoaded<Props extends object>(given: LoadedViewProps<Props>) {
  const { view, props, children, meanwhile } = given;
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const [failure, setFailure] = useState<unknown>();
  const View = view.loaded;
  if (failure) throw failure;
  if (!View) {
    return (
      <Loading view={view} onLoaded={redraw} onFailed={setFailure}>
        {meanwhile}
      </Loading>
    );
  }
  return (
    <>
      <View {...props} />
      {children}
    </>
  );
}

/** Draws a view once it has loaded, and a way on when it doesn't load or throws. */
export function LoadedView<Props extends object>(props: LoadedViewProps<Props>) {
  return (
    <Boundary>
      <WhenLoaded {...props} />
    </Boundary>
  );
}
