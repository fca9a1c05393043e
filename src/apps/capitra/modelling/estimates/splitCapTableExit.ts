import { sum } from '#lib/number.ts'

interface ExitShare {
  name: string
  amount: number
  percent: number
  type: 'preferred' | 'convertible' | 'founder' | 'esop'
}

const afterSeriesA = { preference: 25_000_000, founderShares: 800_000, optionShares: 187_500 }
/** What holders of convertibles get for each unit they are owed. */
const convertibleMultiple = 1.2

/**
 * A quick estimate of a sale in one round of preferences, in which nobody converts. What it pays the company's own
 * holders comes from `prepareExit`.
 */
export function splitCapTableExit(
  exitValue: number,
  convertibles: readonly { principal: number; interest: number }[],
  { preference, founderShares, optionShares } = afterSeriesA,
): { exitValue: number; distributions: ExitShare[] } {
  const owed = sum(convertibles.map(({ principal, interest }) => principal + interest))
  const preferred = Math.min(exitValue, preference)
  const converted = Math.min(exitValue - preferred, owed * convertibleMultiple)
  const common = exitValue - preferred - converted
  const commonShares = founderShares + optionShares
  const share = (name: string, type: ExitShare['type'], amount: number): ExitShare => ({
    name,
    amount,
    percent: exitValue > 0 ? (amount / exitValue) * 100 : 0,
    type,
  })
  return {
    exitValue,
    distributions: [
      share('Series A (1x Liq Pref)', 'preferred', preferred),
      share('Convertible Holders', 'convertible', converted),
      share('Founders (Common)', 'founder', (common * founderShares) / commonShares),
      share('ESOP Holders', 'esop', (common * optionShares) / commonShares),
    ],
  }
}
