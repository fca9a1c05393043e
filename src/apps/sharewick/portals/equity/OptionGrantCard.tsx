import { Minus, TrendingDown, TrendingUp } from 'lucide-react'
import { OutsideButton } from '#core/outside/OutsideButton.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import type { PersonGrant } from '#lib/equity/personEquity.ts'
import { isStockAward } from '#lib/grants/grant.ts'
import { amountText, countText, dateText, priceText, wordsText } from '../portalFormats.ts'

const looks = {
  'in-the-money': { label: 'In the money', icon: TrendingUp, ink: 'text-success' },
  underwater: { label: 'Underwater', icon: TrendingDown, ink: 'text-destructive' },
  'at-the-money': { label: 'At the money', icon: Minus, ink: 'text-muted-foreground' },
}

export function optionMoneyness({
  currentFmv,
  strikePrice,
}: {
  currentFmv: number
  strikePrice: number
}): keyof typeof looks {
  if (currentFmv > strikePrice) return 'in-the-money'
  return currentFmv < strikePrice ? 'underwater' : 'at-the-money'
}

/** One grant: what it is worth, how far it has vested, and its terms. */
interface OptionGrantCardProps {
  grant: PersonGrant
  currency: string
  /** Opens the form in which the holder asks for an exercise. */
  onExercise: () => void
}

const answers: Record<string, string> = {
  pending: 'waits for an answer',
  approved: 'approved',
  declined: 'declined',
  cancelled: 'withdrawn',
}

export function OptionGrantCard({ grant, currency, onExercise }: OptionGrantCardProps) {
  const { currentFmv, strikePrice, sharesGranted, vestedPercent } = grant
  const noun = isStockAward({ grant_type: grant.type }) ? 'shares' : 'options'
  // Without a value nobody can say how it stands.
  const look = currentFmv === null ? null : looks[optionMoneyness({ currentFmv, strikePrice })]
  const Icon = look?.icon
  const spread = currentFmv === null ? null : Math.max(0, currentFmv - strikePrice)
  const facts: [string, string, string?][] = [
    ['Strike price', priceText(strikePrice, currency)],
    ['Current FMV', currentFmv === null ? '—' : priceText(currentFmv, currency)],
    ['Spread / share', spread === null ? '—' : priceText(spread, currency), look?.ink],
    ['Already exercised', countText(grant.sharesExercised)],
  ]
  if (grant.nextVestDate) facts.push(['Next vest', dateText(grant.nextVestDate)])
  if (grant.expirationDate) facts.push(['Expires', dateText(grant.expirationDate)])
  return (
    <article className="flex flex-col gap-4 rounded-2xl border bg-card p-4">
      <header className="flex items-start justify-between gap-4">
        <div>
          <h2 className="font-semibold text-lg tabular-nums">
            {countText(sharesGranted)} {noun}
          </h2>
          <p className="text-muted-foreground text-sm">Granted {dateText(grant.grantDate)}</p>
        </div>
        {look && Icon && (
          <div className="text-right">
            <p className="font-semibold text-lg tabular-nums">
              {amountText(grant.intrinsicValue, currency)}
            </p>
            <p className={cn('flex items-center justify-end gap-1 text-sm', look.ink)}>
              <Icon aria-hidden className="size-4" />
              {look.label}
            </p>
          </div>
        )}
      </header>
      <div className="flex flex-wrap gap-1.5">
        <Badge tone="outline">{wordsText(grant.status)}</Badge>
        {grant.sharesExercisable > 0 && (
          <Badge tone="success">{countText(grant.sharesExercisable)} exercisable</Badge>
        )}
        {grant.vestingSchedule && <Badge tone="outline">{wordsText(grant.vestingSchedule)}</Badge>}
      </div>
      <div>
        <p className="flex justify-between text-base tabular-nums">
          <span className="font-medium">{vestedPercent}% vested</span>
          <span className="text-muted-foreground">
            {countText(grant.sharesVested)} / {countText(sharesGranted)}
          </span>
        </p>
        <div
          role="progressbar"
          aria-label="Vested"
          aria-valuenow={vestedPercent}
          aria-valuemin={0}
          aria-valuemax={100}
          className="mt-2 h-2 overflow-hidden rounded-full bg-accent"
        >
          <div
            className="h-full origin-left animate-grow rounded-full bg-primary"
            style={{ width: `${vestedPercent}%` }}
          />
        </div>
      </div>
      <dl className="grid grid-cols-2 gap-x-6 gap-y-3">
        {facts.map(([label, value, ink]) => (
          <div key={label}>
            <dt className="text-muted-foreground text-sm">{label}</dt>
            <dd className={cn('font-medium text-base tabular-nums', ink)}>{value}</dd>
          </div>
        ))}
      </dl>
      {grant.requests.length > 0 && (
        <ul className="flex flex-col gap-1 border-t pt-3 text-sm">
          {grant.requests.map((request, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: nothing else tells two equal requests apart.
            <li key={i}>
              {dateText(request.date)}: exercise of {countText(request.shares)},{' '}
              {answers[request.status] ?? request.status}
              {request.reason && `. ${request.reason}`}
            </li>
          ))}
        </ul>
      )}
      {grant.sharesExercisable > 0 && grant.type !== 'sar' && (
        <OutsideButton variant="secondary" onClick={onExercise}>
          Exercise options
        </OutsideButton>
      )}
    </article>
  )
}
