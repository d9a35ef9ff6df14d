/*
 * Draws one slide of a guide, a named scene with a heading and a text as its caption. Both are
 * ReactNode, so a caller can pass plain strings or marked-up content.
 */
import type { ReactNode } from "react";
import { classNames } from "@/ui/kit/classNames";
import { Scene } from "@/ui/kit/marks/Scene";
import type { SceneName } from "@/ui/kit/marks/scenes";
import styles from "./help.module.css";

interface PictorialSlideProps {
  image: SceneName;
  heading: ReactNode;
  text: ReactNode;
  /** A larger picture over a short text. */
  newFeatures?: boolean;
}

export function PictorialSlide({ image, heading, text, newFeatures }: PictorialSlideProps) {
  // Without newFeatures the slide has its basic style only.
  return (
    <figure className={classNames(styles.slide, newFeatures && styles.novelty)}>
      <Scene name={image} />
      <figcaption className={styles.caption}>
        <h2>{heading}</h2>
        <p>{text}</p>
      </figcaption>
    </figure>
  );
}
