import { Users } from 'lucide-react'
import { memo, useMemo } from 'react'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { holderType } from '#lib/equity/holders.ts'
import type { ShareholderPayout, WaterfallResult } from '#lib/equity/waterfall/waterfall.ts'
import { capitalize, matchesSearch } from '#lib/text.ts'
import { useColumns } from '../../parts/useColumns.ts'
import { useFigures } from '../../parts/useFigures.ts'
import { multipleText } from './classRows.ts'

interface HolderPayoutsProps {
  result: WaterfallResult
  compared?: WaterfallResult
  /** Leaves only the holders and classes with these words. */
  search: string
  shortenMoney: (amount: number) => string
}

/** Someone's shares of one class may stand in two lines; each keeps its place at every price. */
interface Line extends ShareholderPayout {
  place: number
}

const rowId = ({ place }: Line) => String(place)

/** What each holder receives for what they hold of a class. */
export const HolderPayouts = memo(function HolderPayouts({
  result,
  compared,
  search,
  shortenMoney,
}: HolderPayoutsProps) {
  const { count, money } = useColumns()
  const { formatPercent } = useFigures()
  const { locale } = useNotation()
  const rows = useMemo(
    () =>
      result.shareholderPayouts
        .map((line, place) => ({ ...line, place }))
        .filter(
          ({ name, className }) => !search.trim() || matchesSearch(search, [name, className]),
        ),
    [result, search],
  )

  const comparedAt = compared && shortenMoney(compared.exitValue)
  const columns = useMemo<Column<Line>[]>(() => {
    return [
      {
        id: 'name',
        header: 'Holder',
        sort: ({ name }) => name,
        cell: ({ name }) => name,
        total: () => 'Total',
      },
      {
        id: 'class',
        header: 'Class',
        width: 160,
        sort: ({ className }) => className,
        cell: ({ className }) => className,
      },
      count('shares', 'Shares', 105, ({ shares }) => shares),
      money('payout', 'Receives', 145, ({ payout }) => payout, { summed: true }),
      ...(comparedAt
        ? [
            money<Line>(
              'compared',
              `At ${comparedAt}`,
              135,
              ({ place }) => compared?.shareholderPayouts[place]?.payout,
              {
                summed: true,
              },
            ),
          ]
        : []),
      {
        id: 'part',
        header: '% of exit',
        align: 'right',
        width: 100,
        sort: ({ pctOfExit }) => pctOfExit,
        cell: ({ pctOfExit }) => formatPercent(pctOfExit),
      },
      {
        id: 'multiple',
        header: 'Return',
        align: 'right',
        width: 116,
        sort: ({ returnMultiple }) => returnMultiple,
        cell: ({ returnMultiple }) => multipleText(returnMultiple, locale),
      },
      {
        id: 'type',
        header: 'Holds',
        width: 140,
        sort: ({ type }) => type,
        cell: ({ type }) => (
          <span className="text-muted-foreground">
            {holderType(type)?.label ?? capitalize(type)}
          </span>
        ),
      },
    ]
  }, [compared, comparedAt, count, money, formatPercent, locale])

  return (
    <DataTable
      label="Payouts by holder"
      columns={columns}
      rows={rows}
      rowId={rowId}
      className="max-h-112"
      empty={<EmptyState icon={Users} title="Nobody by that name" />}
    />
  )
})
