/*
 * Draws one offer as a card that can be pressed to take it into the comparison or leave it out,
 * and exports the small row of figures that the rating cards use too. The card keeps no state: the
 * parent says whether it is picked and best, and onToggle reports a press.
 */
import { Trophy } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import { cn } from '#core/ui/cn.ts'
import type { Command } from '#core/ui/commands.ts'
import { useNotation } from '#core/ui/notation.ts'
import { useMoney } from '../../parts/money.ts'
import { ScoreTile } from '../../parts/ScoreTile.tsx'
import type { TermSheetOffer } from './useOffers.ts'

interface OfferCardProps {
  offer: TermSheetOffer
  isPicked: boolean
  /**
   * Shows the badge only together with isPicked, so a card that is left out never carries it.
   */
  isBest: boolean
  commands: readonly Command[]
  onToggle: () => void
}

export function OfferCard({ offer, isPicked, isBest, commands, onToggle }: OfferCardProps) {
  const { short, money } = useMoney()
  const { figure } = useNotation()
  const { firm, partner, founderScore, preMoney, amount, dilution } = offer
  // The button holds just the firm's name, but its after layer is stretched so that a press beside
  // the name counts as well. The command menu is a sibling placed after the card: that keeps
  // buttons from nesting and lets the menu lie above the stretched layer.
  return (
    <li className="relative">
      <Card
        interactive
        className={cn('flex h-full flex-col gap-3', isPicked ? 'border-success' : 'opacity-50')}
      >
        <div className="flex items-start gap-3 pr-8">
          <ScoreTile score={founderScore} />
          <div className="min-w-0">
            <button
              type="button"
              aria-pressed={isPicked}
              className="max-w-full truncate font-medium after:absolute after:inset-0 after:rounded-lg"
              onClick={onToggle}
            >
              {firm}
            </button>
            <p className="truncate text-muted-foreground text-xs">{partner}</p>
          </div>
          {isPicked && isBest && (
            <Badge tone="success" className="ml-auto">
              <Trophy aria-hidden className="size-3" />
              BEST
            </Badge>
          )}
        </div>
        <OfferFigures
          figures={[
            ['Pre-Money', short(preMoney), money(preMoney)],
            ['Check Size', short(amount), money(amount)],
            ['Dilution', `${figure(dilution, 1)}%`],
          ]}
        />
      </Card>
      <CommandMenu
        label={`Actions for ${firm}`}
        className="absolute top-3 right-3"
        commands={commands}
      />
    </li>
  )
}

/**
 * Each inner list is read as label, shown value and, if present, the exact value for the hover
 * title. Labels serve as React keys, so they must differ within one call. The grid has three
 * columns, and a fourth figure would wrap.
 */
export const OfferFigures = ({ figures }: { figures: readonly (readonly string[])[] }) => (
  <dl className="mt-auto grid grid-cols-3 gap-2">
    {figures.map(([label, value, exact]) => (
      <div key={label} className="min-w-0">
        <dt className="truncate text-muted-foreground text-xs">{label}</dt>
        <dd title={exact} className="truncate font-medium tabular-nums">
          {value}
        </dd>
      </div>
    ))}
  </dl>
)
