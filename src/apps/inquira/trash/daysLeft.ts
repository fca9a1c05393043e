const day = 86_400_000

/** How many of the thirty days remain to a form in the trash. */
export const daysLeft = (deletedAt: string, now: number): number =>
  Math.max(0, 30 - Math.floor((now - Date.parse(deletedAt)) / day))
