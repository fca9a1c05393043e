import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { usePeople } from '#core/talk/usePeople.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { ScrollArea } from '#core/ui/ScrollArea.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { tellAudited } from '#lib/ledger/auditText.ts'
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
  const personOf = usePeople(data?.map(({ user_id }) => user_id) ?? [])
  // What the server does by itself, such as a recurring entry, is nobody's.
  const whoOf = ({ user_id }: AuditEvent) => (user_id ? personOf(user_id).name : '—')
  const shown = data?.filter((event) =>
    [
      [event.entity_type, entityName(event)],
      [event.action],
      [event.entity_id],
      [whoOf(event), tellAudited(event.changes).name],
    ].some((texts) => matchesSearch(filter, texts)),
  )
  return (
    <FinancePage title="Audit Trail" description="Activity log of every change in the books.">
      <SearchField
        label="Filter by entity, action…"
        value={filter}
        onValueChange={setFilter}
        className="shrink-0"
      />
      <ScrollArea className="@container max-h-[66vh] rounded-lg border bg-card">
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
              <AuditRow key={event.id} event={event} who={whoOf(event)} />
            ))}
          </ul>
        )}
      </ScrollArea>
    </FinancePage>
  )
}

function AuditRow({ event, who }: { event: AuditEvent; who: string }) {
  const { moment } = useFinanceFormats()
  const { name, details } = tellAudited(event.changes)
  return (
    <li className="grid min-h-9 items-center gap-x-3 px-4 py-1.5 sm:grid-cols-[11rem_9rem_minmax(0,1fr)]">
      <span className="text-muted-foreground tabular-nums">{moment(event.created_at)}</span>
      <span className="truncate" title={who}>
        {who}
      </span>
      <span className="flex min-w-0 flex-wrap items-center gap-x-2" title={event.entity_id ?? ''}>
        <Badge>{event.action.replaceAll('_', ' ')}</Badge>
        {entityName(event)}
        {name && <span className="wrap-anywhere font-medium">{name}</span>}
        {details.length > 0 && (
          <span className="line-clamp-3 min-w-0 text-muted-foreground" title={details.join('\n')}>
            {details.join(' · ')}
          </span>
        )}
      </span>
    </li>
  )
}
