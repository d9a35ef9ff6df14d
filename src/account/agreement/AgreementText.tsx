/*
 * Renders the licence agreement as one article, with its wording looked up by key in a table that
 * is fixed at load time. Small helpers turn keys into paragraphs, list items and quoted terms, and
 * `AgreementText` places them in sections. Most sections are written out because their shapes
 * differ; the closing ones share one shape and come from a loop.
 */
import type { ReactNode } from "react";
import { english } from "@/assets/locales";
import { licence } from "@/assets/locales/licence";
import { openSitePage } from "@/services/links/sitePages";
import styles from "./agreement.module.css";

/** The licence holds as it stands in English, whatever the phone speaks. */
const texts = { ...english, ...licence };
/**
 * Where both tables have a key, the licence's text wins, because it is spread last. A key that
 * neither has fails to compile.
 */
type TextKey = keyof typeof texts;
const text = (key: TextKey) => texts[key];

const COMPANY = "Yarvo";
const EFFECTIVE_SINCE = "June 30, 2021";
/**
 * Each key serves twice: it picks the label among the texts, and its value is the page to open.
 */
const PAGES = { PRIVACY_POLICY: "privacy-policy", TERMS_AND_CONDITIONS: "terms" } as const;

/**
 * `stop` is joined to the label, so the punctuation belongs to the button and no space can come
 * between them.
 */
function Link({ to, stop = "" }: { to: keyof typeof PAGES; stop?: string }) {
  return (
    <button type="button" className={styles.link} onClick={() => openSitePage(PAGES[to])}>
      {text(to) + stop}
    </button>
  );
}

/** The style sheet numbers the sections, and letters their items. */
function Section(props: { heading: TextKey; isStressed?: boolean; children: ReactNode }) {
  return (
    <section className={props.isStressed ? styles.stressed : undefined}>
      <h2>{text(props.heading)}</h2>
      {props.children}
    </section>
  );
}

/**
 * The text key is also the React key, so one call mustn't name the same text twice. Separate calls
 * don't clash.
 */
const paragraphs = (...keys: TextKey[]) => keys.map((key) => <p key={key}>{text(key)}</p>);
/**
 * Gives bare items without a list, so the caller supplies the `<ol>` and can put several calls, or
 * a handwritten item with a nested list, into the same one.
 */
const items = (...keys: TextKey[]) => keys.map((key) => <li key={key}>{text(key)}</li>);
const quoted = (key: TextKey) => `“${text(key)}”`;

/**
 * For 10, the loop asks for `EULA_TEXT10H` as the heading and `EULA_TEXT10` as the paragraph. `as
 * const` keeps the literal numbers, which lets the compiler check the keys built from them.
 */
const CLOSING_SECTIONS = [10, 11, 12, 13, 14, 15] as const;

export function AgreementText() {
  // No number or letter stands in this markup, so moving a section or an item changes what it is
  // counted as.
  return (
    <article lang="en" className={styles.document}>
      <p className={styles.opening}>{text("EULA_TEXT1")}</p>
      <p>
        <b>{text("EFFECTIVE_DATE")}</b>: {EFFECTIVE_SINCE}
      </p>
      <p>
        {text("EULA_TEXT4")} <b>({quoted("AGREEMENT")})</b> {text("BINDING_AGREEMENT")}{" "}
        <b>
          ({quoted("END_USER")} {text("OR")} {quoted("YOU")})
        </b>{" "}
        {text("AND")} {COMPANY} <b>(“Company”)</b>. {text("EULA_TEXT1_B")}{" "}
        <b>{quoted("APPLICATION")}</b>).
      </p>
      <p className={styles.preamble}>{text("EULA_TEXT2")}</p>

      <Section heading="EULA_TEXT3H">
        {paragraphs("EULA_TEXT3")}
        <ol>{items("EULA_TEXT1_A")}</ol>
      </Section>
      <Section heading="EULA_TEXT_2">
        <ol>
          {items("EULA_TEXT2A", "EULA_TEXT2B", "EULA_TEXT2C")}
          {items("EULA_TEXT2D", "EULA_TEXT2E", "EULA_TEXT2F")}
        </ol>
      </Section>
      <Section heading="EULA_TEXT3AH">{paragraphs("EULA_TEXT3A")}</Section>
      <Section heading="EULA_TEXT4A">{paragraphs("EULA_TEXT4_1", "EULA_TEXT4_2")}</Section>
      <Section heading="EULA_TEXT5_1H">
        <p>
          {text("EULA_TEXT5_1")} <Link to="PRIVACY_POLICY" stop="." /> {text("EULA_TEXT5_2")}{" "}
          <Link to="PRIVACY_POLICY" /> {text("AND")} <Link to="TERMS_AND_CONDITIONS" stop="." />{" "}
          {text("EULA_TEXT5_3")} <Link to="PRIVACY_POLICY" />.
        </p>
      </Section>
      <Section heading="EULA_TEXT6H">
        {paragraphs("EULA_TEXT6")}
        <ol>{items("EULA_TEXT6_A", "EULA_TEXT6_B")}</ol>
        {paragraphs("EULA_TEXT6_2")}
      </Section>
      <Section heading="EULA_TEXT7">
        <ol>
          {items("EULA_TEXT7_A", "EULA_TEXT7_B", "EULA_TEXT7_C")}
          <li>
            {text("EULA_TEXT7_D")}
            <ol>
              <li>
                {text("EULA_TEXT7_D1")}
                {paragraphs("AND")}
              </li>
              {items("EULA_TEXT7_D2")}
            </ol>
          </li>
          {items("EULA_TEXT7_E")}
        </ol>
      </Section>
      <Section heading="EULA_TEXT8H" isStressed>
        {paragraphs("EULA_TEXT8", "EULA_TEXT8_B")}
      </Section>
      <Section heading="EULA_TEXT9" isStressed>
        {paragraphs("EULA_TEXT9_A", "EULA_TEXT9_B")}
      </Section>
      {CLOSING_SECTIONS.map((number) => (
        <Section key={number} heading={`EULA_TEXT${number}H`}>
          {paragraphs(`EULA_TEXT${number}`)}
        </Section>
      ))}
    </article>
  );
}
