/**
 * The yearly rate, in percent, at which an investment grows into its proceeds. Nothing without an investment or a time
 * for it to grow.
 */
export function annualizedIrr(
  invested: number,
  proceeds: number,
  years: number,
): number | undefined {
  if (!(invested > 0) || !(years > 0)) return undefined
  return ((Math.max(0, proceeds) / invested) ** (1 / years) - 1) * 100
}

/** The years with which a text begins: "3-5 years" are 3. */
export const yearsIn = (timeline: string): number => Number.parseFloat(timeline) || 0
