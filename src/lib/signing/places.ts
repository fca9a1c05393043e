/**
 * Where fields lie on a page. They are stored in units of a 612 by 792 sheet, whatever the page's own
 * size: shares of the page as it is seen, each axis by itself, counted from the top left. The editor,
 * the signer's page and the signed PDF all turn them into places here, so that a field stays where it
 * was put.
 */
export interface Size {
  width: number
  height: number
}

export interface Place extends Size {
  x: number
  y: number
}

/** The sheet that places are stored for. */
export const storedSheet: Size = { width: 612, height: 792 }

/** A stored place on a page of this size: pixels on a screen, points in a PDF. */
export const placeOn = (page: Size, stored: Place): Place => scale(stored, storedSheet, page)

/** What to store for a place on a page of this size. */
export const storedPlace = (page: Size, place: Place): Place => scale(place, page, storedSheet)

/** A stored height of text on a page of this size. It grows with the page's smaller side, so that text fits. */
export const textSizeOn = (page: Size, stored: number): number =>
  stored * Math.min(page.width / storedSheet.width, page.height / storedSheet.height)

/** Smaller than this, in points, a text is hard to read. */
const readable = 7

/**
 * Whether a text fits its field in a size that can be read, as far as its length tells: a letter is about half as
 * wide as it is high.
 */
export function fitsPlace({ width, height }: Size, text: string): boolean {
  const perLine = Math.max(1, Math.floor(width / (readable * 0.5)))
  const lines = text
    .split('\n')
    .reduce((sum, line) => sum + Math.max(1, Math.ceil(line.length / perLine)), 0)
  return lines <= Math.max(1, Math.floor(height / (readable * 1.25)))
}

function scale({ x, y, width, height }: Place, from: Size, to: Size): Place {
  const across = to.width / from.width
  const down = to.height / from.height
  return { x: x * across, y: y * down, width: width * across, height: height * down }
}
