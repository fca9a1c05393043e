import { type ComponentProps, Fragment } from 'react'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import type { RoundScenario } from '#lib/equity/scenarios/computeRoundScenario.ts'
import { sum } from '#lib/number.ts'
import { useFigures } from '../../parts/useFigures.ts'
import { colorsOf, restColor } from './colorsOf.ts'
import { tooltipEntries } from './tooltipEntries.ts'

interface Entry {
  id: string
  name: string
  value: number
  color: string
}

/** How the company is divided now and after each round. The table below says the same in figures. */
export function OwnershipStages({ result }: { result: RoundScenario }) {
  const { roundResults, finalOwnership } = result
  const colors = colorsOf(finalOwnership)
  const entriesOf = (partOf: (row: (typeof finalOwnership)[number]) => number): Entry[] =>
    finalOwnership.map((row) => ({
      id: row.id,
      name: row.name,
      value: partOf(row),
      color: colors.get(row.id) ?? restColor,
    }))
  const stages = [
    { id: 'now', label: 'Now', entries: entriesOf(({ currentPct }) => currentPct) },
    ...roundResults.map(({ round }, position) => ({
      id: round.id,
      label: `After ${round.name}`,
      entries: entriesOf(({ pctAfter }) => pctAfter[position] ?? 0),
    })),
  ]
  return (
    <div aria-hidden className="grid grid-cols-[auto_minmax(0,1fr)] items-center gap-x-3 gap-y-1.5">
      {stages.map(({ id, label, entries }) => (
        <Fragment key={id}>
          <span className="max-w-40 truncate text-muted-foreground text-xs">{label}</span>
          <Tooltip delay={0} content={<StageTooltip entries={entries} />}>
            <StageBar entries={entries} />
          </Tooltip>
        </Fragment>
      ))}
    </div>
  )
}

/** The smaller holders are one part, or they would be nothing but lines. */
function StageBar({ entries, ...props }: ComponentProps<'div'> & { entries: Entry[] }) {
  const named = entries.filter(({ color }) => color !== restColor)
  const rest = sum(entries.filter(({ color }) => color === restColor).map(({ value }) => value))
  const parts = [...named, { id: 'rest', value: rest, color: restColor }]
  return (
    <div {...props} className="flex h-6 gap-px overflow-hidden rounded-sm">
      {parts
        .filter(({ value }) => value > 0)
        .map(({ id, value, color }) => (
          <span
            key={id}
            style={{ flexGrow: value, background: color }}
            className="min-w-px basis-0 transition-[flex-grow] duration-200"
          />
        ))}
    </div>
  )
}

function StageTooltip({ entries }: { entries: Entry[] }) {
  const { formatPercent } = useFigures()
  const { shown, more } = tooltipEntries(entries)
  return (
    <ul className="flex flex-col gap-0.5 py-1 tabular-nums">
      {shown.map(({ id, name, value, color }) => (
        <li key={id} className="flex items-center gap-2">
          <span style={{ background: color }} className="size-2 shrink-0 rounded-full" />
          <span className="truncate">{name}</span>
          <span className="ml-auto pl-3">{formatPercent(value)}</span>
        </li>
      ))}
      {more > 0 && <li className="opacity-70">+{more} more</li>}
    </ul>
  )
}
