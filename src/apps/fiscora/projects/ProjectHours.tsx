import { Clock } from 'lucide-react'
import { useMemo } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useFinanceFormats } from '../frame/formats.ts'
import { entryColumns } from '../time/entryColumns.tsx'
import { useTaskNames } from '../time/taskNames.ts'
import type { TimeEntry, useTimeTracking } from '../time/timeEntries.ts'

interface ProjectHoursProps {
  query: ReturnType<typeof useTimeTracking>['query']
  entries: readonly TimeEntry[]
  person: (id: string) => { name: string }
}

/** All that was logged on one project. */
export function ProjectHours({ query, entries, person }: ProjectHoursProps) {
  const { day, money, figure } = useFinanceFormats()
  const { open } = useFrame()
  const taskName = useTaskNames()
  const columns = useMemo(
    () =>
      entryColumns({ person, taskName, day, money, figure }).filter(({ id }) => id !== 'project'),
    [person, taskName, day, money, figure],
  )
  return (
    <DataTable
      label="Hours of the project"
      className="max-h-128"
      columns={columns}
      rows={query.data && entries}
      query={query}
      rowId={({ id }) => id}
      empty={
        <EmptyState
          icon={Clock}
          title="No hours yet"
          description="Start the timer above, or fill in your week."
          actionLabel="Open my week"
          onAction={() => open('time-tracking')}
        />
      }
    />
  )
}
