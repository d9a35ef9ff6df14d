/*
 * Opens a PDF and shows its pages, asking for a password when the engine wants one. Opening runs
 * once for each file and ends in `settle`, with either the document or the reason for the failure;
 * in between, `ask` may run several times, once for each password needed. The parent hears of
 * prompts and failures through callbacks, and draws the failures itself.
 */
import type { PDFDocumentProxy } from "pdfjs-dist";
import { useEffect, useEffectEvent, useState } from "react";
import { alertService } from "@/core/alerts";
import { type TextKey, translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { TextField } from "@/ui/kit/fields/TextField";
import { Engraving } from "@/ui/kit/marks/Engraving";
import { Loading } from "../cards";
import viewer from "../viewer.module.css";
import { logPdfFailure } from "./failures";
import { Pages } from "./Pages";
import styles from "./pdf.module.css";

/**
 * Each request makes a new object, and its identity tells an answered request from an open one.
 */
interface Prompt {
  tryPassword(password: string): void;
}

function PasswordPrompt({ prompt, onCancel }: { prompt: Prompt; onCancel(): void }) {
  const [password, setPassword] = useState("");
  // Each prompt takes one answer; a wrong one brings the next.
  const [answered, setAnswered] = useState<Prompt>();

  function confirm(): void {
    // Keeps a second press or Enter from answering the same request twice. After a wrong password
    // `prompt` is a new object, so the button stops loading and works again, with the typed text
    // still there.
    if (answered === prompt) return;
    setAnswered(prompt);
    prompt.tryPassword(password);
  }

  return (
    <div className={viewer.card}>
      <Engraving icon="lock-closed" size={120} />
      <h2>{translateText("PROTECTED_FILE")}</h2>
      <p>{translateText("PROTECTED_FILE_DESCP")}</p>
      <div className={styles.prompt}>
        <TextField
          autoFocus
          type="password"
          label={translateText("PASSWORD")}
          value={password}
          onChangeText={setPassword}
          onSubmitEditing={confirm}
        />
        <AppButton variant="soft" onClick={onCancel}>
          {translateText("CANCEL")}
        </AppButton>
        <AppButton showLoader={answered === prompt} onClick={confirm}>
          {translateText("CONFIRM")}
        </AppButton>
      </div>
    </div>
  );
}

interface PdfProps {
  file: Blob;
  onAskingPassword(isAsking: boolean): void;
  onFailure(reason: TextKey): void;
  onCancel(): void;
}

const REASONS = { damaged: "FILE_UNREADABLE", notLoaded: "PDF_VIEWER_NOT_LOADED" } as const;

export function PdfView({ file, onAskingPassword, onFailure, onCancel }: PdfProps) {
  const [prompt, setPrompt] = useState<Prompt>();
  const [pdf, setPdf] = useState<PDFDocumentProxy>();

  const ask = useEffectEvent((tryPassword: Prompt["tryPassword"]) => {
    // A prompt already there means that its password was refused; the first request has none, so
    // no alert is shown.
    if (prompt) alertService.show(translateText("PASSWORD_INCORRECT"));
    setPrompt({ tryPassword });
    onAskingPassword(true);
  });
  const settle = useEffectEvent((result: PDFDocumentProxy | keyof typeof REASONS) => {
    // Comes first for either result, so that the send bar hidden during the prompt returns even
    // after a failure.
    onAskingPassword(false);
    if (typeof result === "string") onFailure(REASONS[result]);
    else setPdf(result);
  });

  useEffect(() => {
    const closing = new AbortController();
    const { signal } = closing;
    async function open() {
      // The engine is loaded only when a PDF is opened. A failed load is caught here, so it is
      // reported as a viewer that didn't load and not as a damaged file.
      const engine = await import("./engine").catch(() => undefined);
      return engine ? engine.openPdf(file, { signal, onPassword: ask }) : "notLoaded";
    }
    open().then(
      (result) => signal.aborted || settle(result),
      (error: unknown) => {
        // Closing the viewer or changing the file aborts the opening, and neither its error nor
        // its result may touch the view any more.
        if (signal.aborted) return;
        logPdfFailure("Opening a PDF", error);
        settle("damaged");
      },
    );
    return () => closing.abort();
  }, [file]);

  if (pdf) return <Pages pdf={pdf} />;
  // The prompt stays up while a password is tried; its button shows the loading.
  return prompt ? <PasswordPrompt prompt={prompt} onCancel={onCancel} /> : <Loading />;
}
