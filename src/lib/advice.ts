export type AdviceKind = 'success' | 'warning' | 'info'

export interface Advice {
  kind: AdviceKind
  title?: string
  text: string
}

/** Whether it holds, of which kind it is, a title or none, and what it says. */
export type AdviceRule = readonly [
  holds: boolean,
  kind: AdviceKind,
  title: string | undefined,
  text: string,
]

/**
 * What figures have to say, in the order of the rules. Of several that stand together, the first that holds speaks.
 * A rule about something that wasn't counted, or hasn't happened yet, must not hold.
 */
export function adviceOf(
  rules: readonly (AdviceRule | readonly AdviceRule[])[],
  most = Number.POSITIVE_INFINITY,
): Advice[] {
  const isOne = (entry: AdviceRule | readonly AdviceRule[]): entry is AdviceRule =>
    typeof entry[0] === 'boolean'
  return rules
    .flatMap((entry) => {
      const found = isOne(entry) ? entry : entry.find(([holds]) => holds)
      return found?.[0] ? [{ kind: found[1], title: found[2], text: found[3] }] : []
    })
    .slice(0, most)
}
