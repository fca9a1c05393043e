import type { CapTableAfter } from '#lib/equity/afterClosing.ts'
import { percentOfWhole } from '#lib/number.ts'
import { writeNumber } from '#lib/numericText.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import type { Capital } from '../parts/useCapTable.ts'
import { useFigures } from '../parts/useFigures.ts'
import { BeforeAfterTile } from './BeforeAfterTile.tsx'

interface ClosingEffectProps {
  capital: Capital
  after: CapTableAfter
  className?: string
}

const groups = [
  { key: 'founders', label: 'Founders' },
  { key: 'pool', label: 'Free option pool' },
]

/** What the round does to those who are there already. */
export function ClosingEffect({ capital, after, className }: ClosingEffectProps) {
  const { settings, format } = useEquity()
  const { formatPercent } = useFigures()
  const tables = [capital.table, after.table] as const
  const [sharesBefore, sharesAfter] = tables.map((table) => table.fullyDilutedShares) as [
    number,
    number,
  ]
  if (sharesAfter === sharesBefore) return null
  return (
    <div className={className}>
      <div className="grid grid-cols-3 max-sm:grid-cols-2 gap-3">
        <BeforeAfterTile
          label="Fully diluted shares"
          before={format.formatNumber(sharesBefore)}
          after={format.formatNumber(sharesAfter)}
          delta={`+${format.formatNumber(sharesAfter - sharesBefore)}`}
        />
        {groups.map(({ key, label }) => {
          const [before, part] = tables.map((table) => {
            const held = table.groups.find((group) => group.key === key)?.subtotal.totalSecurities
            return percentOfWhole(held ?? 0, table.fullyDilutedShares)
          }) as [number, number]
          if (before + part === 0) return null
          return (
            <BeforeAfterTile
              key={key}
              label={label}
              before={formatPercent(before)}
              after={formatPercent(part)}
              delta={`${part < before ? '−' : '+'}${writeNumber(Math.abs(part - before).toFixed(2), settings.locale)} pp`}
            />
          )
        })}
      </div>
    </div>
  )
}
