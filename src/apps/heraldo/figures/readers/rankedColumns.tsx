/*
 * Holds the columns from which lists of ranked readers are put together, each with its header,
 * width and a function that draws one cell from a RankedReader. Lists take entries by name;
 * `numbers` is the exception, an array of three columns to be spread. Small tables turn stored
 * codes into labels and tones.
 */
import { Badge, type Tone } from '#core/ui/Badge.tsx'
import type { Column } from '#core/ui/DataTable.tsx'
import { scoreColor } from '#core/ui/Gauge.tsx'
import { Ring } from '#core/ui/Ring.tsx'
import { relativeTime } from '../../parts/relativeTime.ts'
import type { RankedReader } from './rankedReaders.ts'
import { rfmSegments } from './readerRules.ts'

const trends: Record<string, string> = {
  rising: 'Rising',
  stable: 'Stable',
  declining: 'Declining',
  inactive: 'Inactive',
  unknown: 'Too few emails',
}
const risks: Record<string, Tone> = {
  critical: 'destructive',
  high: 'warning',
  medium: 'warning',
  low: 'success',
}

/**
 * `place` picks the header from a parallel array, so both arrays must keep the same order:
 * 'clicks' is at 2 and gets "Clicked".
 */
const numbers = (['sends', 'opens', 'clicks'] as const).map(
  (key, place): Column<RankedReader> => ({
    id: key,
    header: ['Got', 'Opened', 'Clicked'][place]!,
    width: 80,
    align: 'right',
    cell: (reader) => reader[key],
  }),
)

/** Everything that a list of readers can show of them, by name. */
export const rankedColumns = {
  email: { id: 'email', header: 'Reader', minWidth: 200, cell: ({ email }) => email },
  score: {
    id: 'score',
    header: 'Score',
    width: 70,
    // The score runs to 100 and the ring wants a fraction, so 73 fills 0.73 of it.
    cell: ({ score, grade }) => (
      <Ring
        label={`${score} of 100, grade ${grade}`}
        fraction={score / 100}
        color={scoreColor(score)}
      >
        {score}
      </Ring>
    ),
  },
  parts: {
    id: 'parts',
    header: 'Opens, clicks, recency, frequency',
    width: 240,
    // The four maxima add up to the 100 of the score: 30 + 30 + 25 + 15.
    cell: (reader) =>
      `${reader.open_score}/30 · ${reader.click_score}/30 · ${reader.recency_score}/25 · ${reader.frequency_score}/15`,
  },
  trend: {
    id: 'trend',
    header: 'Trend',
    width: 120,
    // A null trend and a code that isn't in the table both end as a dash, while 'unknown' has an
    // entry of its own.
    cell: ({ trend }) => trends[trend ?? ''] ?? '—',
  },
  segment: {
    id: 'segment',
    header: 'Segment',
    width: 150,
    // The cast only satisfies the type checker; `?.` is what catches a segment without an entry.
    cell: ({ segment }) => rfmSegments[segment as keyof typeof rfmSegments]?.label ?? '—',
  },
  frequency: {
    id: 'frequency',
    header: 'Read in 90 days',
    width: 130,
    align: 'right',
    cell: ({ frequency }) => frequency,
  },
  seen: {
    id: 'seen',
    header: 'Last read',
    width: 110,
    cell: ({ last_engaged_at }) => (last_engaged_at ? relativeTime(last_engaged_at) : 'Never'),
  },
  risk: {
    id: 'risk',
    header: 'Risk',
    width: 130,
    // A level that isn't in `risks` gives an undefined tone.
    cell: ({ risk, risk_level }) => (
      <Badge tone={risks[risk_level ?? '']}>
        {risk} · {risk_level}
      </Badge>
    ),
  },
  habit: {
    id: 'habit',
    header: 'Reads',
    width: 100,
    cell: ({ engagement_trend }) => trends[engagement_trend ?? ''] ?? '—',
  },
  days: {
    id: 'days',
    header: 'Likely gone in',
    width: 120,
    align: 'right',
    // The level wins over the number: a critical reader reads "now", whatever days_to_churn holds.
    cell: ({ days_to_churn, risk_level }) =>
      risk_level === 'critical' ? 'now' : `${days_to_churn} days`,
  },
  numbers,
} satisfies Record<string, Column<RankedReader> | Column<RankedReader>[]>
