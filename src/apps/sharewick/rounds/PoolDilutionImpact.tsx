import { Badge } from '#core/ui/Badge.tsx'
import { useFixed } from '#core/ui/numberLocale.ts'
import { capitalize } from '#lib/text.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { BeforeAfterTile } from './BeforeAfterTile.tsx'
import { type PoolDilutionInput, poolDilution } from './poolDilution.ts'

interface PoolDilutionImpactProps extends PoolDilutionInput {
  poolTiming: 'pre_money' | 'post_money'
  /** The pool has grown already. */
  applied?: boolean
  className?: string
}

const notes = {
  pre_money:
    'Pre-money: pool dilution is borne by existing shareholders only — founders take the full hit before new investors come in.',
  post_money:
    'Post-money: pool dilution is shared across founders, existing investors, and new round investors.',
}

/** What a larger option pool means for the founders. */
export function PoolDilutionImpact({
  poolTiming,
  applied = false,
  className,
  ...input
}: PoolDilutionImpactProps) {
  const { format } = useEquity()
  const fixed = useFixed()
  if (!(input.poolIncreaseShares > 0)) return null
  const { poolShares, poolPercent, founders } = poolDilution(input)
  return (
    <section className={className} aria-label="Pool dilution impact">
      <h3 className="mb-2 flex items-center gap-2 font-medium">
        Pool dilution impact {applied && <Badge tone="success">Applied</Badge>}
      </h3>
      <div className="grid grid-cols-3 max-sm:grid-cols-2 gap-2">
        <div className="min-w-0 rounded-md bg-muted px-3 py-2">
          <p className="text-muted-foreground text-xs">New pool size</p>
          <p className="font-semibold tabular-nums">{format.formatNumber(poolShares)}</p>
          <p className="text-xs tabular-nums">({fixed(poolPercent)}% of post-FD)</p>
        </div>
        <div className="min-w-0 rounded-md bg-muted px-3 py-2">
          <p className="text-muted-foreground text-xs">Pool timing</p>
          <p className="font-semibold">{capitalize(poolTiming.replace('_', '-'))}</p>
        </div>
        {founders && (
          <BeforeAfterTile
            label="Founder ownership"
            before={`${fixed(founders.before)}%`}
            after={`${fixed(founders.after)}%`}
            delta={`−${fixed(founders.before - founders.after)} pp`}
          />
        )}
      </div>
      <p className="mt-2 text-muted-foreground text-xs">{notes[poolTiming]}</p>
    </section>
  )
}
