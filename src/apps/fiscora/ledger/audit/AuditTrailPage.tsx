import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { matchesSearch } from '#lib/text.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { FinancePage } from '../../kit/states.tsx'

type AuditEvent = Row<'ledgra_audit_log'>

const eventsOf = (companyId: string | null) =>
  tableQuery<AuditEvent[]>({
    key: ['fiscora-audit', companyId],
    tables: ['ledgra_audit_log'],
    enabled: companyId !== null,
    read: async (signal) =>
      dataOf(
        await supabase
          .from('ledgra_audit_log')
          .select()
          .eq('company_id', companyId!)
          .order('created_at', { ascending: false })
          .order('id')
          .limit(500)
          .abortSignal(signal),
      ) ?? [],
  })

/** "journal_entry" as people read it. */
const entityName = ({ entity_type }: Pick<AuditEvent, 'entity_type'>) =>
  entity_type.replaceAll('_', ' ')

export default function AuditTrailPage() {
  const { companyId } = useCompanyContext()
  const { data, error, refetch } = useQuery(eventsOf(companyId))
  const [filter, setFilter] = useState('')
  const shown = data?.filter(
    ({ entity_type, action, entity_id }) =>
      matchesSearch(filter, [entity_type, entityName({ entity_type })]) ||
      matchesSearch(filter, [action]) ||
      matchesSearch(filter, [entity_id]),
  )
  return (
    <FinancePage title="Audit Trail" description="Activity log of every change in the books.">
      <SearchField
        label="Filter by entity, action…"
        value={filter}
        onValueChange={setFilter}
        className="shrink-0"
      />
      <Card className="@container max-h-[66vh] overflow-y-auto p-0">
        {!data && error ? (
          <LoadFailure
            title="The audit trail could not be loaded."
            error={error}
            onRetry={refetch}
          />
        ) : !shown ? (
          <p className="p-4 text-muted-foreground">Loading…</p>
        ) : shown.length === 0 ? (
          <p className="p-4 text-muted-foreground">No audit events.</p>
        ) : (
          <ul className="divide-y">
            {shown.map((event) => (
              <AuditRow key={event.id} event={event} />
            ))}
          </ul>
        )}
      </Card>
    </FinancePage>
  )
}

function AuditRow({ event }: { event: AuditEvent }) {
  const { moment } = useFinanceFormats()
  return (
    <li className="grid min-h-9 grid-cols-[11rem_11rem_9rem_minmax(0,1fr)_minmax(0,1fr)] items-center gap-x-3 px-4 @max-3xl:grid-cols-2 @max-3xl:py-1.5">
      <span className="text-muted-foreground tabular-nums">{moment(event.created_at)}</span>
      <span className="truncate">
        <Badge>{event.action}</Badge>
      </span>
      <span className="truncate">{entityName(event)}</span>
      <span
        className="truncate font-mono text-muted-foreground text-xs"
        title={event.entity_id ?? ''}
      >
        {event.entity_id}
      </span>
      <span
        className="truncate font-mono text-muted-foreground text-xs"
        title={event.user_id ?? ''}
      >
        {event.user_id}
      </span>
    </li>
  )
}
