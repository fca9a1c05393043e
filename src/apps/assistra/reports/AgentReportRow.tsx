/*
 * Draws one line of the agents' table and holds the small rules for its name, rate and colour. The
 * paper report takes its names and rates from here too, so that screen and print agree.
 */
import { Star } from 'lucide-react'
import { Bar } from '#core/ui/Bar.tsx'
import type { AgentLine } from '../records/figures.ts'

export const agentName = ({ name }: AgentLine): string => name ?? 'Unassigned'

/**
 * A share in whole percent: 2 resolved of 3 tickets give 67. Without tickets it is 0, since
 * dividing by zero would show NaN.
 */
export const resolvedRate = ({ ticketCount, resolvedCount }: AgentLine): number =>
  ticketCount > 0 ? Math.round((resolvedCount / ticketCount) * 100) : 0

/**
 * The bounds belong to the better colour: 80 is green, 50 amber, 49 red. It is handed the rounded
 * rate, so 43 of 54, which is 79.6%, counts as 80 and is green.
 */
export const rateColor = (rate: number): string =>
  rate >= 80 ? 'hsl(150 60% 45%)' : rate >= 50 ? 'hsl(35 90% 55%)' : 'hsl(0 70% 55%)'

interface AgentReportRowProps {
  line: AgentLine
  place: number
}

/** What one person did with the tickets of a time; those that are nobody's have a line, too. */
export function AgentReportRow({ line, place }: AgentReportRowProps) {
  const { ticketCount, resolvedCount, avgResolutionHours, avgSatisfaction } = line
  const rate = resolvedRate(line)
  return (
    <tr
      style={{ animationDelay: `${place * 50}ms` }}
      className="h-9 animate-appear border-b tabular-nums last:border-b-0 [&>td]:px-4 [&>td]:text-right"
    >
      <td className="!text-left">{agentName(line)}</td>
      <td>{ticketCount}</td>
      <td className="text-success">{resolvedCount}</td>
      <td>{avgResolutionHours === null ? '—' : `${avgResolutionHours}h`}</td>
      <td>
        {avgSatisfaction === null ? (
          '—'
        ) : (
          <span className="inline-flex items-center gap-1">
            <Star aria-hidden className="size-3.5 text-warning" />
            {avgSatisfaction}
          </span>
        )}
      </td>
      <td className={line.slaBreachCount > 0 ? 'font-medium text-destructive' : undefined}>
        {line.slaBreachCount}
      </td>
      <td>
        <span className="flex items-center gap-2">
          <Bar fraction={rate / 100} color={rateColor(rate)} className="w-24" />
          {rate}%
        </span>
      </td>
    </tr>
  )
}
