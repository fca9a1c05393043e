import { useMemo, useState } from 'react'
import { Card } from '#core/ui/Card.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import type { SigningDocument } from '../records/documents.ts'
import { buildCohorts, type CohortMode } from './series.ts'

const none: SigningDocument[] = []

/** How soon the agreements of each week or month were completed. */
export function CohortTable({ agreements = none }: { agreements?: readonly SigningDocument[] }) {
  const [mode, setMode] = useState<CohortMode>('weekly')
  const cohorts = useMemo(() => buildCohorts(agreements, mode), [agreements, mode])
  const columns = Math.max(1, ...cohorts.map(({ periods }) => periods.length))
  const periods = Array.from({ length: columns }, (_, i) => i)
  return (
    <Card className="flex flex-col gap-3">
      <div className="flex items-center justify-between gap-4">
        <h2 className="font-medium">Completion by cohort</h2>
        <SegmentedControl
          label="Cohorts"
          options={[
            { value: 'weekly', label: 'Weekly' },
            { value: 'monthly', label: 'Monthly' },
          ]}
          value={mode}
          onValueChange={setMode}
        />
      </div>
      <table className="w-full table-fixed text-center tabular-nums">
        <thead className="text-muted-foreground text-xs">
          <tr className="h-8">
            <th className="w-32 text-left font-medium">Cohort</th>
            <th className="w-14 font-medium">Docs</th>
            {periods.map((period) => (
              <th key={period} className="font-medium">
                +{period + 1}
                {mode === 'weekly' ? 'w' : 'm'}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {cohorts.map((cohort, i) => (
            <tr
              key={cohort.cohort}
              className="h-8 animate-appear"
              style={{ animationDelay: `${i * 40}ms` }}
            >
              <th className="text-left font-normal">{cohort.cohort}</th>
              <td>{cohort.total}</td>
              {periods.map((period) => {
                const share = cohort.periods[period]
                return (
                  <td key={period} className="p-0.5">
                    {share === undefined ? (
                      <span className="text-muted-foreground">—</span>
                    ) : (
                      <span
                        className="block rounded-sm py-1"
                        style={{
                          background: `color-mix(in oklab, var(--primary) ${4 + share * 0.36}%, transparent)`,
                        }}
                      >
                        {share}%
                      </span>
                    )}
                  </td>
                )
              })}
            </tr>
          ))}
        </tbody>
      </table>
      {agreements.length === 0 && (
        <p>
          No document data available. Cohort data will appear as documents are created and
          completed.
        </p>
      )}
      <p className="text-muted-foreground text-xs">
        Each cell shows % of documents completed by that time after creation. Darker = higher
        completion.
      </p>
    </Card>
  )
}
