export interface Figure {
  name: string;
  value: number;
  unit: string;
  /** The figure of the bare engine, network or page for the same work in the same run. */
  bare?: number;
  goal?: { text: string; isMet: boolean };
}

/** Each `bench/groups/<group>/index.ts` exports one as `measure`. */
export type Measure = () => Promise<Figure[]>;

export function median(samples: readonly number[]): number {
  return samples.toSorted((a, b) => a - b)[Math.floor(samples.length / 2)] ?? Number.NaN;
}

export async function repeat<T>(times: number, sample: () => Promise<T>): Promise<T[]> {
  const samples: T[] = [];
  for (let i = 0; i < times; i++) samples.push(await sample());
  return samples;
}

export function atMost(figure: Figure, limit: number, text = `${limit} ${figure.unit}`): Figure {
  return { ...figure, goal: { text: `at most ${text}`, isMet: figure.value <= limit } };
}
