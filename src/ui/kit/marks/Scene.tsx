import { Engraving } from "./Engraving";
import type { SceneName } from "./scenes";

const PICTURES = import.meta.glob<string>("../../../assets/art/scenes/*.svg", {
  eager: true,
  import: "default",
  query: "?no-inline",
});

interface SceneProps {
  name: SceneName;
  size?: number;
  className?: string;
}

/** A picture of the guides, in the ring of the kit's illustrations. */
export function Scene({ name, ...engraving }: SceneProps) {
  return (
    <Engraving {...engraving} scene={PICTURES[`../../../assets/art/scenes/${name}.svg`] ?? ""} />
  );
}
