/*
 * Draws one button for each of the app's solid background colours and reports the pressed colour;
 * the caller holds the selection.
 */
import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import styles from "./sheet.module.css";

interface SolidsProps {
  /**
   * Compared as text with the colours on offer, so "#FFFFFF" doesn't mark a button whose colour is
   * "#ffffff".
   */
  selectedSolid: string;
  setSelectedSolid(color: string): void;
}

export function Solids({ selectedSolid, setSelectedSolid }: SolidsProps) {
  return (
    <div className={styles.solids}>
      {globalState.solidBackgroundColors.map((color, index) => (
        <button
          key={color}
          type="button"
          aria-label={translateText("SOLID_NUMBER", index + 1)}
          aria-pressed={color === selectedSolid}
          className={styles.solid}
          style={{ background: color }}
          onClick={() => setSelectedSolid(color)}
        />
      ))}
    </div>
  );
}
