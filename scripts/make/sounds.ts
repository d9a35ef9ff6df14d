/** Synthesises the app's sounds and ringtones into `src/assets/sounds`. Needs `ffmpeg` to encode. */
import { execFileSync } from "node:child_process";
import { mkdirSync } from "node:fs";
import { dirname, extname } from "node:path";
import { RINGTONES } from "../../src/core/helpers/ringtones";

const FOLDER = "src/assets/sounds";
/**
 * Samples per second, both for the synthesis and for what ffmpeg is told. If the two differed,
 * pitch and length would shift.
 */
const RATE = 22_050;
const PEAK = 0.8;
const ATTACK_SECONDS = 0.004;
const FADE_SECONDS = 0.03;

/** Overtones as multiples of the pitch with their loudness, and the seconds a note rings. */
interface Voice {
  partials: [multiple: number, gain: number][];
  ring: number;
}

// biome-ignore format: a table
const VOICES = {
  drop: { partials: [[1, 1], [2, 0.12]], ring: 0.16 },
  glass: { partials: [[1, 1], [2, 0.25], [4.2, 0.08]], ring: 0.45 },
  marimba: { partials: [[1, 1], [4, 0.3], [9.2, 0.04]], ring: 0.5 },
  harp: { partials: [[1, 1], [2, 0.4], [3, 0.18], [4, 0.07]], ring: 0.9 },
  bell: { partials: [[1, 1], [2, 0.45], [2.76, 0.3], [5.4, 0.08]], ring: 1.5 },
  soft: { partials: [[1, 1], [2, 0.1]], ring: 1.6 },
  chip: { partials: [[1, 1], [3, 0.33], [5, 0.2], [7, 0.1]], ring: 0.25 },
  pan: { partials: [[1, 1], [2, 0.7], [3.01, 0.35], [4.02, 0.1]], ring: 0.6 },
  click: { partials: [[1, 1], [1.47, 0.8], [2.09, 0.7], [2.83, 0.5]], ring: 0.04 },
} satisfies Record<string, Voice>;

/** Notes such as "C#5", one for each `step` seconds; "." is a rest and "+" joins a chord. */
type Tune = [voice: keyof typeof VOICES, step: number, notes: string];

/**
 * Each key is a path below `FOLDER`, and its ending chooses the encoding.
 */
const NOTICES: Record<string, Tune> = {
  "inappincominglow.wav": ["glass", 0.1, "G5 D6"],
  "tones/drop.mp3": ["drop", 0.08, "E5 B5 E6"],
  "tones/wood.mp3": ["marimba", 0.1, "G4 C5 E5"],
  "tones/harp.mp3": ["harp", 0.09, "D5 A5 D6"],
  "tones/bell.mp3": ["bell", 0.2, "A5 E5"],
  "tones/arcade.mp3": ["chip", 0.08, "E5 . E5 B5"],
  "incoming_ding.mp3": ["drop", 0.07, "B5 G5"],
  "outgoing.mp3": ["drop", 0.05, "D5 A5"],
  "message_react.mp3": ["drop", 0.055, "G5 B5 E6"],
  "snapShot.mp3": ["click", 0.08, "A6 D6"],
  "busy.mp3": ["glass", 0.25, "A4 . A4 . A4 . A4"],
  "end.mp3": ["glass", 0.14, "G5 D5 G4"],
  "end_call.mp3": ["drop", 0.1, "D5 G4"],
  "connecting.wav": ["drop", 0.12, "D5 D5"],
  // It plays once, and the longest ringing lasts 50 seconds.
  "incallmanager_ringtone.mp3": ["soft", 0.4, "G4+D5 G4+B4 . . . . . . ".repeat(16).trim()],
};

/**
 * The key type takes its names from `RINGTONES`, so a ringtone without a melody fails the type
 * check.
 */
const MELODIES: Record<(typeof RINGTONES)[number]["name"], Tune> = {
  Default: ["marimba", 0.15, "G4 D5 G5 D5 B5 . A5 . G4 D5 G5 D5 A5 . G5"],
  Original: ["harp", 0.17, "D4 A4 E5 F#5 A5 . E5 . B3 F#4 D5 E5 F#5 . D5"],
  Bling: ["glass", 0.09, "E6 B6 G#6 E7 . . . . F#6 B6 A6 D#7 . . . . G#6 B6 E7"],
  Arcade: ["chip", 0.1, "A4 C5 E5 A5 . G5 E5 . F4 A4 C5 F5 . G5 B5 . C6 . C6"],
  Amiable: ["marimba", 0.18, "F4+C5 . A4 C5 D5 . C5 . A#3+D5 . F5 D5 C5 G4 F4+A4"],
  Bell: ["bell", 0.42, "A5 E5 F#5 D5 . E5 A5"],
  Metro: ["glass", 0.2, "C5+G5 . D5+A5 . G5+D6 . . . D5+A5 . C5+G5"],
  Calm: ["soft", 0.4, "D#4+A#4 G5 F5 A#4 G#4+C5 F5 D#5"],
  Caribbean: ["pan", 0.13, "C5 . . E5 . . G5 . A5+F5 . . F5 . . D5 . B4+G5 . . D5 . . C5+E5"],
};

const ENCODINGS: Record<string, string[]> = {
  ".wav": ["-ar", "11025"],
  ".mp3": ["-q:a", "4"],
  ".m4a": ["-c:a", "aac", "-b:a", "40k"],
};

/**
 * An index here is the number of semitones above C. Only sharps are listed, so a tune has to write
 * A# for B flat.
 */
const SCALE = ["C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B"];

function pitchOf(note: string): number {
  // The octave is the single last digit. "A4" gives 9 + 48 = 57, which is 440 Hz; "C#5" gives 1 +
  // 60 = 61, four semitones higher, about 554 Hz.
  const semitone = SCALE.indexOf(note.slice(0, -1)) + 12 * Number(note.at(-1));
  return 440 * 2 ** ((semitone - 57) / 12);
}

/** Higher overtones die sooner, as they do in anything struck. */
function levelOf({ partials, ring }: Voice, pitch: number, seconds: number): number {
  // This note of the tune hasn't been struck yet.
  if (seconds < 0) return 0;
  // An overtone at or above half the rate would fold back as a false lower tone. For `glass` at
  // E7, 4.2 × 2637 Hz is about 11,075, over the limit of 11,025, so that one is left out.
  const waves = partials
    .filter(([multiple]) => multiple * pitch < RATE / 2)
    .map(([multiple, gain]) => {
      // After `ring` seconds the pitch itself has sunk to e^-5, under one percent. The overtone at
      // 4 times the pitch decays twice as fast, by the square root.
      const decay = Math.exp((-5 * seconds * Math.sqrt(multiple)) / ring);
      return gain * decay * Math.sin(2 * Math.PI * multiple * pitch * seconds);
    });
  // The level climbs from zero over the first 4 ms, since a sudden start would be heard as a
  // click.
  return Math.min(1, seconds / ATTACK_SECONDS) * waves.reduce((sum, wave) => sum + wave, 0);
}

function render([name, step, notes]: Tune): Float32Array {
  const voice = VOICES[name];
  const beats = notes.split(" ");
  // A rest adds no strike but still takes its step: in "E5 . E5 B5" at 0.08 the notes start at 0,
  // 0.16 and 0.24 seconds. Notes of a chord share one start.
  const strikes = beats.flatMap((beat, at) =>
    beat === "." ? [] : beat.split("+").map((note) => ({ pitch: pitchOf(note), start: at * step })),
  );
  // Rests at the end count too. The call's ringtone has 128 beats, so 127 × 0.4 + 1.6 + 0.03 makes
  // 52.43 seconds.
  const duration = (beats.length - 1) * step + voice.ring + FADE_SECONDS;
  const samples = Float32Array.from({ length: Math.ceil(duration * RATE) }, (_, at) => {
    const now = at / RATE;
    // Stays at 1 until the last 0.03 seconds, then falls evenly towards 0, so that the end doesn't
    // click either.
    const fade = Math.min(1, (duration - now) / FADE_SECONDS);
    return (
      fade * strikes.reduce((sum, { pitch, start }) => sum + levelOf(voice, pitch, now - start), 0)
    );
  });
  // Chords and ringing notes add up past 1, so the whole tune is scaled until its loudest sample
  // is at `PEAK`. A tune needs at least one note: with rests alone this would divide by zero.
  const loudest = samples.reduce((peak, sample) => Math.max(peak, Math.abs(sample)), 0);
  return samples.map((sample) => (sample * PEAK) / loudest);
}

function write(file: string, tune: Tune): void {
  const path = `${FOLDER}/${file}`;
  mkdirSync(dirname(path), { recursive: true });
  // Raw samples carry no header, so ffmpeg must be told their format, rate and single channel
  // ahead of `-i`; "-" reads them from standard input.
  const source = ["-f", "f32le", "-ar", String(RATE), "-ac", "1", "-i", "-"];
  const encoding = [...(ENCODINGS[extname(file)] ?? []), "-bitexact"];
  // Waits for each file and throws if ffmpeg is absent or fails, which ends the run with the later
  // sounds unwritten.
  execFileSync("ffmpeg", ["-v", "error", "-y", ...source, ...encoding, path], {
    input: render(tune),
  });
}

for (const [file, tune] of Object.entries(NOTICES)) write(file, tune);
for (const { name, file } of RINGTONES) write(`ringtones/${file}`, MELODIES[name]);
