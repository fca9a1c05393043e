import { Download } from 'lucide-react'
import { useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { messageOf } from '#core/data/errors.ts'
import { queryClient } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { Button } from '#core/ui/Button.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { useActiveCompany } from '../frame/useCompanies.ts'
import { financeToast } from '../kit/financeToast.ts'
import { auditFile } from './auditFile.ts'
import { colleaguesOf } from './members.ts'

/** Everything that was done in the company, for an auditor. */
export function AuditExport() {
  const company = useActiveCompany()
  const [filter, setFilter] = useState('')

  const save = async () => {
    if (!company) return
    try {
      const [events, people] = await Promise.all([
        readAll((from, to) =>
          supabase
            .from('ledgra_audit_log')
            .select('created_at, user_id, action, entity_type, changes')
            .eq('company_id', company.id)
            .order('created_at', { ascending: false })
            .order('id')
            .range(from, to),
        ),
        queryClient.fetchQuery(colleaguesOf(company.workspace_id)),
      ])
      const nameOf = (id: string | null) =>
        people.find(({ userId }) => userId === id)?.email || id || 'system'
      const now = new Date()
      saveTextFile(
        `audit-export-${now.getTime()}.csv`,
        auditFile(
          events.map((event) => ({ ...event, user: nameOf(event.user_id) })),
          filter,
          now.toISOString(),
        ),
        'text/csv',
      )
      financeToast.success('Audit export started')
    } catch (cause) {
      financeToast.error('The audit trail could not be read', { description: messageOf(cause) })
    }
  }

  return (
    <div className="flex flex-col gap-3">
      <p className="text-muted-foreground">
        Every change of these books, with who made it and when, as a CSV file.
      </p>
      <div className="flex gap-2">
        <SearchField value={filter} onValueChange={setFilter} label="Only events with this word" />
        <Button onClick={save}>
          <Download aria-hidden /> Export
        </Button>
      </div>
    </div>
  )
}
