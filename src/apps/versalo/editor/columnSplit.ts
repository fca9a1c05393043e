/** What stands beside the two texts: the number, and the status. */
const [before, after] = [48, 128]

export const usualSplit = 1

/** The source column's share of the room, twice; each side keeps at least three tenths. */
export const splitAt = (offset: number, width: number): number =>
  2 * Math.min(0.7, Math.max(0.3, (offset - before) / (width - before - after)))
