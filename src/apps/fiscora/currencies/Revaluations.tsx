import { PencilLine, RefreshCcw, Scale, Trash2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { roundTo } from '#lib/number.ts'
import { useMay } from '../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../frame/formats.ts'
import { useConfirm } from '../kit/useConfirm.ts'
import { OpenInSettingsButton } from '../settings/OpenInSettingsButton.tsx'
import { RevaluationDialog } from './RevaluationDialog.tsx'
import { RevaluationForm } from './RevaluationForm.tsx'
import { useRealizedGain } from './realizedGain.ts'
import { type Revaluation, useRevaluations } from './revaluations.ts'
import { TypedRatesForm } from './TypedRatesForm.tsx'

export default function Revaluations() {
  const { query, remove } = useRevaluations()
  const { money, day } = useFinanceFormats()
  const confirm = useConfirm()
  const canEdit = useMay('accounting.edit')
  const realized = useRealizedGain()
  const [form, setForm] = useState<'stored' | 'typed'>()
  const [openedId, setOpenedId] = useState<string>()
  const opened = query.data?.find(({ id }) => id === openedId)
  const revalue: Command = {
    id: 'revaluation.add',
    label: 'Revalue',
    icon: RefreshCcw,
    shortcut: 'n',
    available: canEdit,
    run: () => setForm('stored'),
  }
  const revalueTyped: Command = {
    id: 'revaluation.type',
    label: 'Use own rates',
    icon: PencilLine,
    available: canEdit,
    run: () => setForm('typed'),
  }
  useCommands([revalue, revalueTyped])

  const columns = useMemo<Column<Revaluation>[]>(
    () => [
      { id: 'day', header: 'On', width: 150, sort: (row) => row.day, cell: (row) => day(row.day) },
      {
        id: 'status',
        header: 'Status',
        width: 120,
        cell: ({ isPosted }) => (
          <StatusBadge tone={isPosted ? 'success' : 'warning'}>
            {isPosted ? 'Posted' : 'Draft'}
          </StatusBadge>
        ),
      },
      {
        id: 'scope',
        header: 'Counts',
        cell: ({ from }) => (from ? `Issued since ${day(from)}` : 'Everything open'),
      },
      {
        id: 'rates',
        header: 'Rates',
        width: 150,
        cell: ({ isTyped }) => (isTyped ? 'Typed' : 'Stored'),
      },
      {
        id: 'gain',
        header: 'Gain or loss',
        width: 150,
        align: 'right',
        sort: ({ gain }) => gain,
        cell: ({ gain }) => money(roundTo(gain, 3) + 0),
      },
    ],
    [money, day],
  )
  const commandsOf = (row: Revaluation): Command[] => [
    {
      id: `revaluation.remove.${row.id}`,
      label: 'Delete',
      icon: Trash2,
      destructive: true,
      available: !row.isPosted,
      run: async () => {
        const agreed = await confirm({ title: 'Delete this revaluation?', confirmLabel: 'Delete' })
        if (agreed) await remove(row)
      },
    },
  ]

  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">
          What is open in other currencies, at the rates of a month's end.
          {realized
            ? ` Payments have brought a ${realized > 0 ? 'gain' : 'loss'} of ${money(Math.abs(realized))} this year.`
            : ''}
        </p>
        <div className="ml-auto flex flex-wrap items-center gap-2">
          <OpenInSettingsButton panelKey="multi-currency" label="Multi-currency" />
          {canEdit && <CommandButton command={revalueTyped} size="sm" />}
          {canEdit && <CommandButton command={revalue} size="sm" variant="default" />}
        </div>
      </Toolbar>
      <DataTable
        label="Revaluations"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id}
        fill
        onOpen={({ id }) => setOpenedId(id)}
        rowCommands={canEdit ? commandsOf : undefined}
        empty={
          <EmptyState
            icon={Scale}
            title="Nothing was revalued yet"
            description="At the end of a month, open invoices, bills and bank balances in other currencies are worth something new."
            command={revalue}
          />
        }
      />
      {form === 'stored' && (
        <RevaluationForm onCreated={setOpenedId} onClose={() => setForm(undefined)} />
      )}
      {form === 'typed' && (
        <TypedRatesForm onCreated={setOpenedId} onClose={() => setForm(undefined)} />
      )}
      {opened && !form && (
        <RevaluationDialog revaluation={opened} onClose={() => setOpenedId(undefined)} />
      )}
    </>
  )
}
