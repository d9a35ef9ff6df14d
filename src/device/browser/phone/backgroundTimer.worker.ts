// Ticks at the interval the page posts, until it's terminated.
self.onmessage = ({ data: intervalMs }: MessageEvent<number>) => {
  setInterval(() => self.postMessage(null), intervalMs);
};
