import { useQuery } from '@tanstack/react-query'
import { Eye, Mail, Plus, ScrollText } from 'lucide-react'
import { useMemo, useState } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { matchesSearch, plural } from '#lib/text.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { financeToast } from '../../kit/financeToast.ts'
import { NoRows } from '../../kit/NoRows.tsx'
import { usePhoneColumns } from '../../kit/usePhoneColumns.ts'
import { DocumentStatus } from '../../trade/DocumentStatus.tsx'
import { PaperDialog } from '../../trade/papers/PaperDialog.tsx'
import { GenerateStatementDialog } from './GenerateStatementDialog.tsx'
import { sendStatementsInBulk } from './sendStatementsInBulk.ts'
import {
  type CustomerStatement,
  customerOf,
  generateStatement,
  statementPaperOf,
  statementsOf,
} from './statements.ts'

export default function CustomerStatementsPage() {
  const { companyId } = useCompanyContext()
  const { money, day } = useFinanceFormats()
  const canEdit = useMay('sales.edit')
  const query = useQuery(statementsOf(companyId))
  const [search, setSearch] = useState('')
  const [isAdding, setIsAdding] = useState(false)
  const [shown, setShown] = useState<CustomerStatement[]>()
  const [progress, setProgress] = useState<string>()
  const add: Command = {
    id: 'statement.add',
    label: 'New statement',
    icon: Plus,
    shortcut: 'n',
    available: canEdit,
    run: () => setIsAdding(true),
  }
  useCommands([add])

  const send = async (statements: readonly CustomerStatement[]) => {
    const inputs = statements.map((statement) => ({ label: customerOf(statement), statement }))
    const { sent, noEmail, failed, errors } = await sendStatementsInBulk(
      inputs,
      ({ statement }) =>
        generateStatement({
          companyId: companyId!,
          contactId: statement.contact_id,
          periodStart: statement.period_start,
          periodEnd: statement.period_end,
          statementId: statement.id,
          autoSend: true,
        }),
      { onProgress: (done, total) => setProgress(`${done} of ${total} sent`) },
    ).finally(() => setProgress(undefined))
    const description = errors.map(({ label, reason }) => `${label}: ${reason}`).join('; ')
    if (failed > 0) {
      financeToast.error(`${plural(failed, 'statement')} could not be sent`, { description })
    } else if (noEmail > 0) {
      financeToast.warn(`${sent} sent, ${plural(noEmail, 'customer')} without an e-mail address`)
    } else financeToast.success(`${plural(sent, 'statement')} sent`)
  }

  const allColumns = useMemo<Column<CustomerStatement>[]>(
    () => [
      {
        id: 'number',
        header: 'Number',
        width: 110,
        sort: ({ statement_number }) => statement_number,
        cell: ({ statement_number, id, period_end }) =>
          statement_number ?? `${period_end.slice(0, 7)}-${id.slice(0, 4)}`,
      },
      { id: 'customer', minWidth: 160, header: 'Customer', sort: customerOf, cell: customerOf },
      {
        id: 'period',
        header: 'Period',
        width: 210,
        sort: ({ period_end }) => period_end,
        cell: ({ period_start, period_end }) => `${day(period_start)} → ${day(period_end)}`,
      },
      {
        id: 'invoiced',
        spare: 2,
        header: 'Invoiced',
        width: 120,
        align: 'right',
        sort: ({ total_invoiced }) => total_invoiced,
        cell: ({ total_invoiced, currency }) => money(total_invoiced, currency),
      },
      {
        id: 'paid',
        spare: 1,
        header: 'Paid',
        width: 120,
        align: 'right',
        sort: ({ total_paid }) => total_paid,
        cell: ({ total_paid, currency }) => money(total_paid, currency),
      },
      {
        id: 'closing',
        header: 'Balance',
        width: 120,
        align: 'right',
        sort: ({ closing_balance }) => closing_balance,
        cell: ({ closing_balance, currency }) => money(closing_balance, currency),
      },
      {
        id: 'status',
        header: 'Status',
        width: 110,
        sort: ({ status }) => status,
        cell: ({ status }) => <DocumentStatus status={status} />,
      },
    ],
    [money, day],
  )
  const columns = usePhoneColumns(allColumns, 'customer')
  const commandsFor = (statements: CustomerStatement[], id: string): Command[] => [
    {
      id: `statement.paper.${id}`,
      label: 'Print / PDF',
      icon: Eye,
      run: () => setShown(statements),
    },
    {
      id: `statement.send.${id}`,
      label: statements.every(({ status }) => status === 'sent') ? 'Resend' : 'Send',
      icon: Mail,
      available: canEdit && statements.some(({ contact }) => contact?.email),
      run: () => send(statements),
    },
  ]
  return (
    <>
      <Toolbar>
        <SearchField label="Search statements" value={search} onValueChange={setSearch} />
        <div className="ml-auto flex flex-wrap items-center gap-2">
          <span role="status" className="text-muted-foreground">
            {progress}
          </span>
          {canEdit && <CommandButton command={add} size="sm" variant="default" />}
        </div>
      </Toolbar>
      <DataTable
        label="Statements"
        columns={columns}
        rows={query.data?.filter((statement) =>
          matchesSearch(search, [statement.statement_number, customerOf(statement)]),
        )}
        query={query}
        rowId={({ id }) => id}
        fill
        onOpen={(statement) => setShown([statement])}
        rowCommands={(statement) => commandsFor([statement], statement.id)}
        selectionCommands={(statements) => commandsFor(statements, 'selected')}
        empty={
          <NoRows
            icon={ScrollText}
            name="statements"
            isFiltered={Boolean(query.data?.length)}
            description="Show a customer what was invoiced and paid in a period, and what is still open."
            command={add}
          />
        }
      />
      {isAdding && <GenerateStatementDialog onClose={() => setIsAdding(false)} />}
      {shown && (
        <PaperDialog
          title={
            shown.length === 1 ? customerOf(shown[0]!) : `Customer Statements (${shown.length})`
          }
          query={statementPaperOf(shown.map(({ id }) => id))}
          onClose={() => setShown(undefined)}
        />
      )}
    </>
  )
}
