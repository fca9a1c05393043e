import { PiggyBank, Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { Dialog, DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { matchesSearch } from '#lib/text.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { NoRows } from '../../kit/NoRows.tsx'
import { usePhoneColumns } from '../../kit/usePhoneColumns.ts'
import { contacts } from '../../trade/choices.ts'
import { DocumentStatus } from '../../trade/DocumentStatus.tsx'
import { usePaper } from '../../trade/papers/usePaper.tsx'
import { CreditUses } from './CreditUses.tsx'
import { RetainerForm } from './RetainerForm.tsx'
import { asCredit, type Retainer, retainers } from './retainers.ts'
import { useCreditCommands } from './useCreditCommands.tsx'

export default function RetainersPage() {
  const { companyId } = useCompanyContext()
  const { money, day } = useFinanceFormats()
  const { detail, open } = useFrame()
  const canPost = useMay('sales.post')
  const { rows, query } = retainers.useList(companyId)
  const { rows: people } = contacts.useList(companyId)
  const names = useMemo(() => new Map(people.map(({ id, name }) => [id, name])), [people])
  const [search, setSearch] = useState('')
  const [isAdding, setIsAdding] = useState(false)
  const { paperCommand, paperDialog } = usePaper('retainer')
  const { commandsOf, creditDialog } = useCreditCommands()
  const shown = rows.find(({ id }) => id === detail)
  const add: Command = {
    id: 'retainer.add',
    label: 'New retainer',
    icon: Plus,
    shortcut: 'n',
    available: canPost,
    run: () => setIsAdding(true),
  }
  useCommands([add])
  const allColumns = useMemo<Column<Retainer>[]>(
    () => [
      {
        id: 'number',
        header: 'Number',
        width: 120,
        sort: (retainer) => retainer.retainer_number,
        cell: (retainer) => retainer.retainer_number,
      },
      {
        id: 'customer',
        minWidth: 160,
        header: 'Customer',
        sort: ({ contact_id }) => names.get(contact_id ?? ''),
        cell: ({ contact_id }) => names.get(contact_id ?? ''),
      },
      { id: 'description', spare: 2, header: 'For', cell: ({ description }) => description },
      {
        id: 'date',
        spare: 1,
        header: 'Received',
        width: 120,
        sort: ({ issue_date }) => issue_date,
        cell: ({ issue_date }) => day(issue_date),
      },
      {
        id: 'status',
        header: 'Status',
        width: 110,
        sort: ({ status }) => status,
        cell: ({ status }) => (
          <DocumentStatus status={status} label={status === 'closed' ? 'Used' : undefined} />
        ),
      },
      {
        id: 'amount',
        spare: 3,
        header: 'Amount',
        width: 130,
        align: 'right',
        sort: ({ amount }) => amount,
        cell: ({ amount, currency }) => money(amount, currency),
      },
      {
        id: 'left',
        header: 'Available',
        width: 130,
        align: 'right',
        sort: ({ amount_remaining }) => amount_remaining,
        cell: ({ amount_remaining, currency }) => money(amount_remaining ?? 0, currency),
      },
    ],
    [names, money, day],
  )
  const columns = usePhoneColumns(allColumns, 'customer')
  const commands = (retainer: Retainer) => [
    paperCommand(retainer.id, retainer.retainer_number),
    ...commandsOf(asCredit(retainer)),
  ]
  return (
    <>
      <Toolbar>
        <SearchField label="Search retainers" value={search} onValueChange={setSearch} />
        {canPost && <CommandButton command={add} size="sm" variant="default" className="ml-auto" />}
      </Toolbar>
      <DataTable
        label="Retainers"
        columns={columns}
        rows={query.data?.filter((retainer) =>
          matchesSearch(search, [
            retainer.retainer_number,
            names.get(retainer.contact_id ?? ''),
            retainer.description,
          ]),
        )}
        query={query}
        rowId={({ id }) => id}
        fill
        onOpen={({ id }) => open(`retainers/${id}`)}
        rowCommands={(retainer) => commands(retainer).toReversed()}
        empty={
          <NoRows
            icon={PiggyBank}
            name="retainers"
            isFiltered={rows.length > 0}
            description="Record what a customer pays in advance, and use it on their invoices."
            command={add}
          />
        }
      />
      {shown && (
        <Dialog
          open
          isLive
          onOpenChange={() => open('retainers')}
          title={shown.retainer_number}
          description={[names.get(shown.contact_id ?? ''), shown.description]
            .filter(Boolean)
            .join(' · ')}
        >
          <DialogBody>
            <p>
              {money(shown.amount_remaining ?? 0, shown.currency)} of{' '}
              {money(shown.amount, shown.currency)} can still be used.
            </p>
            <CreditUses credit={asCredit(shown)} />
          </DialogBody>
          <DialogFooter>
            {commands(shown).map((command, index, all) => (
              <CommandButton
                key={command.id}
                command={command}
                variant={index === all.length - 1 && index > 0 ? 'default' : 'outline'}
              />
            ))}
          </DialogFooter>
        </Dialog>
      )}
      {isAdding && <RetainerForm onClose={() => setIsAdding(false)} />}
      {paperDialog}
      {creditDialog}
    </>
  )
}
