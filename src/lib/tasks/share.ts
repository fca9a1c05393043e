/** A part of a whole in whole per cent; 0 where there is nothing. */
export const share = (part: number, whole: number): number =>
  whole === 0 ? 0 : Math.round((part / whole) * 100)
