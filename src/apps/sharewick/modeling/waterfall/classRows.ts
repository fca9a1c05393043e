import type { WaterfallResult } from '#lib/equity/waterfall/waterfall.ts'
import { writeNumber } from '#lib/numericText.ts'

export interface ClassComparison {
  classId: string
  className: string
  totalA: number
  totalB: number
  delta: number
}

/** What each class gets at two prices; a class that one result lacks gets nothing there. */
export function compareClassTotals(a: WaterfallResult, b?: WaterfallResult): ClassComparison[] {
  if (!b) return []
  const byId = ({ classPayout }: WaterfallResult) =>
    new Map(classPayout.map((payout) => [payout.classId, payout]))
  const [first, second] = [byId(a), byId(b)]
  const ids = new Set([...a.classPayout, ...b.classPayout].map(({ classId }) => classId))
  return [...ids].map((classId) => {
    const [one, other] = [first.get(classId), second.get(classId)]
    const [totalA, totalB] = [one?.total ?? 0, other?.total ?? 0]
    return {
      classId,
      className: one?.className ?? other?.className ?? classId,
      totalA,
      totalB,
      delta: totalB - totalA,
    }
  })
}

/** Files keep the decimal point; a screen names the locale that the company writes in. */
const written = (text: string, locale?: string) => (locale ? writeNumber(text, locale) : text)

export const percentOfExit = (total: number, exitValue: number, locale?: string): string =>
  exitValue > 0 ? `${written(((total / exitValue) * 100).toFixed(1), locale)}%` : '0%'

export const multipleText = (multiple: number | undefined, locale?: string): string =>
  multiple && multiple > 0 ? `${written(multiple.toFixed(2), locale)}x` : '-'

/** The classes as a file lists them. */
export const classBreakdownRows = ({ classPayout, exitValue }: WaterfallResult) =>
  classPayout.map((payout) => ({
    'Share Class': payout.className,
    'Liquidation Pref': payout.liquidationPref,
    Participation: payout.participation,
    'Common Payout': payout.commonPayout,
    Total: payout.total,
    '% of Exit': percentOfExit(payout.total, exitValue),
    'Return Multiple': multipleText(payout.returnMultiple),
    Converted: payout.converted ? 'Yes' : 'No',
  }))
