/*
 * Converts the notes again at valuations from half to twice the given pre-money, with the raise
 * held fixed, and lays the results out as a table. Each row is one run of convertNotes with its
 * valuation added, so the columns only add up, format and colour what that returns.
 */
import { useMemo } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { withoutEmptyDecimals } from '#lib/money.ts'
import { sum } from '#lib/number.ts'
import type { RoundEquity } from '../equity/roundEquity.ts'
import { convertNotes } from './noteConversions.ts'

interface ValuationSensitivityProps {
  equity: RoundEquity
  preMoney: number
  raise: number
}

/**
 * The 1 must stay, since its row is the one marked as current.
 */
const parts = [0.5, 0.75, 1, 1.25, 1.5, 2]

/** The same conversion at lower and higher valuations. */
export function ValuationSensitivity({ equity, preMoney, raise }: ValuationSensitivityProps) {
  const { figure, price, shortMoney } = useNotation()
  const rows = useMemo(
    () =>
      parts.flatMap((part) => {
        // The other valuations are rounded to the nearest 100,000, while the current one stays
        // exact, because the cells find its row by comparing valuation with preMoney. From
        // 12,340,000 the part 0.75 gives 9,255,000, which becomes 9,300,000.
        const valuation = part === 1 ? preMoney : Math.round((preMoney * part) / 1e5) * 1e5
        const result = convertNotes(equity, valuation, raise)
        // A valuation without a usable share price gives an empty array, which flatMap turns into
        // no row at all.
        return result ? [{ valuation, ...result }] : []
      }),
    [equity, preMoney, raise],
  )
  type Line = (typeof rows)[number]
  const columns = useMemo((): Column<Line>[] => {
    const right = { align: 'right' as const, width: 150 }
    const percent = (value: number) => `${figure(value, 1)}%`
    return [
      {
        id: 'valuation',
        header: 'Pre-money',
        width: 170,
        cell: ({ valuation }) => (
          <span className={valuation === preMoney ? 'font-medium text-success' : undefined}>
            {withoutEmptyDecimals(shortMoney(valuation, equity.currency))}{' '}
            {valuation === preMoney && <Badge tone="success">current</Badge>}
          </span>
        ),
      },
      {
        ...right,
        id: 'price',
        header: 'Price per share',
        cell: (row) => price(row.pricePerShare, equity.currency),
      },
      {
        ...right,
        id: 'shares',
        header: 'Converted shares',
        cell: (row) => figure(sum(row.conversions.map(({ sharesIssued }) => sharesIssued))),
      },
      {
        ...right,
        id: 'converted',
        header: 'Their part',
        // Exactly 5 percent still has the success colour; 5.1 gets the warning.
        cell: ({ dilutionFromConvertibles: value }) => (
          <span className={value > 5 ? 'text-warning' : 'text-success'}>{percent(value)}</span>
        ),
      },
      {
        ...right,
        id: 'new',
        header: 'New money’s part',
        cell: (row) => percent(row.dilutionFromNewRaise),
      },
      {
        ...right,
        id: 'founders',
        header: 'Founders',
        // The warning starts below 60 percent, so exactly 60 stays unmarked.
        cell: ({ foundersPct: value }) => (
          <span className={value < 60 ? 'text-warning' : undefined}>{percent(value)}</span>
        ),
      },
    ]
  }, [equity.currency, preMoney, figure, price, shortMoney])
  return (
    <Section title="At other valuations">
      <DataTable
        label="Valuations"
        columns={columns}
        rows={rows}
        rowId={(row) => String(row.valuation)}
        empty={null}
      />
    </Section>
  )
}
