import { Users } from 'lucide-react'
import { memo, useContext, useMemo } from 'react'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { NumberLocaleContext } from '#core/ui/numberLocale.ts'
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

/** A SAFE may be paid in two lines. */
const rowId = ({ id, className }: ShareholderPayout) => `${id} ${className}`

/** What each holder receives for what they hold of a class. */
export const HolderPayouts = memo(function HolderPayouts({
  result,
  compared,
  search,
  shortenMoney,
}: HolderPayoutsProps) {
  const { count, money } = useColumns()
  const { formatPercent } = useFigures()
  const locale = useContext(NumberLocaleContext)
  const rows = useMemo(
    () =>
      search.trim()
        ? result.shareholderPayouts.filter(({ name, className }) =>
            matchesSearch(search, [name, className]),
          )
        : result.shareholderPayouts,
    [result, search],
  )

  const comparedAt = compared && shortenMoney(compared.exitValue)
  const columns = useMemo<Column<ShareholderPayout>[]>(() => {
    const others = new Map(compared?.shareholderPayouts.map((line) => [rowId(line), line.payout]))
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
            money<ShareholderPayout>(
              'compared',
              `At ${comparedAt}`,
              135,
              (line) => others.get(rowId(line)),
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
