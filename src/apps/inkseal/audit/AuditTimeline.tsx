import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { History } from 'lucide-react'
import { useMemo, useState } from 'react'
import { refreshTables } from '#core/data/queries.ts'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { writeInWords } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { auditActionLabel } from '#lib/signing/auditActions.ts'
import { useAgreementPlaces } from '../parts/useAgreementPlaces.ts'
import { auditEvents } from '../records/audit.ts'
import { auditActionStyle, auditActionStyles } from './auditActionStyles.ts'

/** How many events are read at first. */
const latest = 500

/** The events of all agreements, the newest first and by day. The search looks through all of them. */
export function AuditTimeline({ workspaceId }: { workspaceId: string }) {
  const [search, setSearch] = useState('')
  const [action, setAction] = useState('all')
  const [limit, setLimit] = useState(latest)
  const text = useSettled(search, 250).trim()
  const { data, error, isLoading, isFetching } = useQuery({
    ...auditEvents(workspaceId, { text, action, limit }),
    placeholderData: keepPreviousData,
  })
  const { showAgreement } = useAgreementPlaces()
  const entries = data ?? []
  const byDay = useMemo(
    () => [
      ...Map.groupBy(data ?? [], (entry) => writeInWords(entry.created_at, { dateStyle: 'full' })),
    ],
    [data],
  )
  const isFiltered = text !== '' || action !== 'all'

  if (error && entries.length === 0) {
    return (
      <LoadFailure
        title="The audit trail could not be loaded."
        error={error}
        onRetry={() => refreshTables(['inkseal_audit_trail'])}
      />
    )
  }
  if (isLoading) return <ListSkeleton items={8} />
  if (entries.length === 0 && !isFiltered) {
    return (
      <EmptyState
        icon={History}
        title="Nothing has happened yet"
        description="Each step of an agreement is written down here, from the first draft to the last signature."
      />
    )
  }
  return (
    <div className="flex flex-col gap-5">
      <Toolbar>
        <SearchField value={search} onValueChange={setSearch} label="Search events" />
        <Select
          aria-label="Action"
          className="w-52"
          value={action}
          onValueChange={setAction}
          options={[
            { value: 'all', label: 'All actions' },
            ...Object.keys(auditActionStyles).map((value) => ({
              value,
              label: auditActionLabel(value),
            })),
          ]}
        />
      </Toolbar>
      {byDay.length === 0 && <p className="text-muted-foreground">No event here fits.</p>}
      {byDay.map(([day, events]) => (
        <section key={day}>
          <h2 className="mb-1 font-medium text-muted-foreground text-xs">{day}</h2>
          <ol className="divide-y rounded-lg border bg-card">
            {events.map((entry) => {
              const { icon: ActionIcon, dot } = auditActionStyle(entry.action)
              return (
                <li key={entry.id} className="flex min-h-9 items-center gap-3 px-3 py-1.5">
                  <span aria-hidden className={cn('size-2 shrink-0 rounded-full', dot)} />
                  <ActionIcon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
                  <span className="w-48 shrink-0 truncate font-medium max-md:w-auto max-md:shrink">
                    {auditActionLabel(entry.action)}
                  </span>
                  <button
                    type="button"
                    onClick={() => showAgreement(entry.document_id)}
                    className="min-h-6 min-w-0 flex-1 truncate rounded-sm text-left hover:underline"
                  >
                    {entry.document_title}
                  </button>
                  <span className="w-32 truncate text-muted-foreground max-md:hidden xl:w-44">
                    {entry.recipient ? `to ${entry.recipient}` : (entry.actor ?? '')}
                  </span>
                  <span className="w-32 truncate font-mono text-muted-foreground text-xs max-xl:hidden">
                    {entry.ip_address}
                  </span>
                  <time
                    dateTime={entry.created_at}
                    className="w-24 shrink-0 text-right text-muted-foreground tabular-nums"
                  >
                    {writeInWords(entry.created_at, { timeStyle: 'medium' })}
                  </time>
                </li>
              )
            })}
          </ol>
        </section>
      ))}
      {entries.length === limit && (
        <Button
          variant="outline"
          size="sm"
          className="self-start"
          busy={isFetching}
          onClick={() => setLimit(limit * 2)}
        >
          Show older ones
        </Button>
      )}
    </div>
  )
}
