import { toNumber } from '#lib/number.ts'
import type { ShareClass, Shareholder } from './records.ts'

export interface CapTableProblem {
  shareClassId: string
  message: string
}

/** Where the shares of a class and the holdings of its holders disagree; empty when all is well. */
export function capTableProblems({
  shareholders,
  shareClasses,
}: {
  shareholders: readonly Shareholder[]
  shareClasses: readonly ShareClass[]
}): CapTableProblem[] {
  const held = new Map<string, number>()
  for (const { share_class_id: id, shares, archived_at: archived } of shareholders) {
    if (id && !archived) held.set(id, (held.get(id) ?? 0) + toNumber(shares))
  }
  return shareClasses.flatMap(({ id, name, issued_shares }) => {
    const [issued, own] = [toNumber(issued_shares), held.get(id) ?? 0]
    const count = (shares: number) => shares.toLocaleString('en-US')
    return issued === own
      ? []
      : [
          {
            shareClassId: id,
            message: `${name}: ${count(issued)} shares issued, ${count(own)} held`,
          },
        ]
  })
}
