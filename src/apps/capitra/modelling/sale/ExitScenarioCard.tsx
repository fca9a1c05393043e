/*
 * Draws one exit case as a card with its price, its likelihood, and the multiple and yearly return
 * that the round's investors make of it. These returns aren't fields of the case: returnsOf works
 * them out on each render from the case and the sold company.
 */
import { Clock } from 'lucide-react'
import type { ReactNode } from 'react'
import { Card } from '#core/ui/Card.tsx'
import { chartColor } from '#core/ui/chartColor.ts'
import { useNotation } from '#core/ui/notation.ts'
import { useMoney } from '../../parts/money.ts'
import { type ExitCase, returnsOf } from './exitCases.ts'

interface ExitScenarioCardProps {
  scenario: ExitCase
  /** Gives its colour. */
  position: number
  /**
   * Taken from the signature of returnsOf, since exitCases doesn't export that type; a change
   * there reaches this prop by itself.
   */
  sold: Parameters<typeof returnsOf>[1]
  /**
   * Built by the parent for this case and placed in the header as it comes.
   */
  menu: ReactNode
}

/** What the round's investors make of one exit. */
export function ExitScenarioCard({ scenario, position, sold, menu }: ExitScenarioCardProps) {
  const { short, money } = useMoney()
  const { figure } = useNotation()
  // A likelihood of 0 is still shown, because the check below names undefined and null instead of
  // testing for truth.
  const { label, exitValuation, probability, timeline } = scenario
  // moic is a plain ratio: 30 million paid on 10 million put in gives 3. irr is in percent
  // already, as it is rounded and given its sign without being multiplied. It is undefined when no
  // rate can be given, and a dash stands in its place.
  const { moic, irr } = returnsOf(scenario, sold)
  // Follows the place in the list, not the case, and colours both the border and the dot.
  const color = chartColor(position)
  return (
    <li>
      <Card className="flex h-full flex-col gap-3" style={{ borderColor: color }}>
        <header className="flex items-start justify-between gap-2">
          <div className="min-w-0">
            <h3 className="truncate font-medium">
              <span
                aria-hidden
                className="mr-2 inline-block size-2 rounded-full"
                style={{ background: color }}
              />
              {label}
            </h3>
            {probability !== undefined && probability !== null && (
              <p className="text-muted-foreground text-xs">{figure(probability)}% probability</p>
            )}
          </div>
          {menu}
        </header>
        <div>
          <p className="text-muted-foreground text-xs">Exit Valuation</p>
          <p title={money(exitValuation)} className="font-semibold text-xl tabular-nums">
            {short(exitValuation)}
          </p>
        </div>
        <dl className="grid grid-cols-2 gap-3">
          <div>
            <dt className="text-muted-foreground text-xs">MOIC</dt>
            <dd className="font-semibold tabular-nums">{figure(moic, 1)}x</dd>
          </div>
          <div>
            <dt className="text-muted-foreground text-xs">IRR</dt>
            <dd className="font-semibold tabular-nums">
              {irr === undefined ? '—' : `${figure(Math.round(irr))}%`}
            </dd>
          </div>
        </dl>
        <p className="mt-auto flex items-center gap-1.5 text-muted-foreground text-xs">
          <Clock aria-hidden className="size-3.5" />
          {timeline}
        </p>
      </Card>
    </li>
  )
}
