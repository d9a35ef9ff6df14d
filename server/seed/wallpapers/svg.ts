/** What the wallpapers are drawn with. All of it is text: a few kilobytes, sharp at any size. */

export type Point = readonly [x: number, y: number];

export const WIDTH = 480;
export const HEIGHT = 960;

const TURN = 2 * Math.PI;

const rounded = (value: number) => String(Math.round(value * 10) / 10);
const at = ([x, y]: Point) => `${rounded(x)} ${rounded(y)}`;
const between = ([ax, ay]: Point, [bx, by]: Point): Point => [(ax + bx) / 2, (ay + by) / 2];

/** A smooth line through the middles between the points, from the first to the last. */
export function curve(points: readonly Point[]): string {
  const steps = points.slice(1, -1).map((point, index) => {
    const next = points[index + 2] ?? point;
    return `${at(point)} ${at(index === points.length - 3 ? next : between(point, next))}`;
  });
  return `M${at(points[0] ?? [0, 0])}Q${steps.join(" ")}`;
}

/** A closed line around 0,0. */
export function loop(radius: (angle: number) => number, steps: number): string {
  const points = Array.from({ length: steps }, (_, step): Point => {
    const angle = (TURN * step) / steps;
    const distance = radius(angle);
    return [distance * Math.sin(angle), -distance * Math.cos(angle)];
  });
  const [first = [0, 0], last = first] = [points[0], points.at(-1)];
  const rest = points.map((point, index) => {
    return `${at(point)} ${at(between(point, points[index + 1] ?? first))}`;
  });
  return `M${at(between(last, first))}Q${rest.join(" ")}Z`;
}

interface Fade {
  id: string;
  /** Colours from the first to the last, each with how opaque it is and where it stands. */
  stops: readonly (readonly [colour: string, opacity?: number, offset?: number])[];
}

const stopsOf = ({ stops }: Fade) =>
  stops
    .map(([colour, opacity = 1, offset], index) => {
      const place = offset ?? index / (stops.length - 1);
      const strength = opacity < 1 ? ` stop-opacity="${opacity}"` : "";
      return `<stop offset="${rounded(place * 100)}%" stop-color="${colour}"${strength}/>`;
    })
    .join("");

/** From the top down. */
export const shade = (fade: Fade) =>
  `<linearGradient id="${fade.id}" x2="0" y2="1">${stopsOf(fade)}</linearGradient>`;

/** From a point of the picture outwards. */
export function glow({
  centre: [x, y],
  radius,
  ...fade
}: Fade & { centre: Point; radius: number }) {
  const place = `cx="${x}" cy="${y}" r="${radius}" gradientUnits="userSpaceOnUse"`;
  return `<radialGradient id="${fade.id}" ${place}>${stopsOf(fade)}</radialGradient>`;
}

export const fill = (paint: string) =>
  `<rect width="${WIDTH}" height="${HEIGHT}" fill="${paint}"/>`;

/** Fills any window, and loses what sticks out of it evenly on both sides. */
export function picture(...parts: string[]): string {
  const box = `viewBox="0 0 ${WIDTH} ${HEIGHT}" preserveAspectRatio="xMidYMid slice"`;
  return `<svg xmlns="http://www.w3.org/2000/svg" ${box}>${parts.join("")}</svg>`;
}
