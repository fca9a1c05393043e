/** The colour of the nth part of a whole, or of the nth series; after the eighth they begin again. */
export const chartColor = (position: number) => `var(--chart-${(position % 8) + 1})`
