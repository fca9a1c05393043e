import { BadgePercent, BanknoteArrowUp, FileCheck2, Plus, Trash2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { writeShortDay } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { useMay } from '../access/CapabilityGate.tsx'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../frame/formats.ts'
import { useConfirm } from '../kit/useConfirm.ts'
import { OpenInSettingsButton } from '../settings/OpenInSettingsButton.tsx'
import { periodText } from './periodText.ts'
import { TaxReturnDialog } from './TaxReturnDialog.tsx'
import { TaxReturnForm } from './TaxReturnForm.tsx'
import { nextStatus, returnTypes, type TaxReturn, taxReturns, totalsOf } from './taxReturns.ts'

const tones: Record<string, Tone> = { computed: 'warning', filed: 'primary', paid: 'success' }

export default function TaxReturns() {
  const { companyId } = useCompanyContext()
  const { query } = taxReturns.useList(companyId)
  const { money } = useFinanceFormats()
  const confirm = useConfirm()
  const canEdit = useMay('accounting.edit')
  const canPost = useMay('accounting.post')
  const [isAdding, setIsAdding] = useState(false)
  const [openedId, setOpenedId] = useState<string>()
  const opened = query.data?.find(({ id }) => id === openedId)
  const add: Command = {
    id: 'tax-return.add',
    label: 'New return',
    icon: Plus,
    shortcut: 'n',
    available: canEdit,
    run: () => setIsAdding(true),
  }
  useCommands([add])

  const columns = useMemo<Column<TaxReturn>[]>(() => {
    const figure = (
      id: string,
      header: string,
      value: (totals: ReturnType<typeof totalsOf>) => number,
    ): Column<TaxReturn> => ({
      id,
      header,
      width: 122,
      align: 'right',
      sort: (row) => value(totalsOf(row)),
      cell: (row) => money(value(totalsOf(row))),
    })
    return [
      {
        id: 'type',
        header: 'Return',
        width: 90,
        cell: ({ return_type }) => (
          <span title={returnTypes[return_type]}>
            {return_type.replaceAll('_', ' ').toUpperCase()}
          </span>
        ),
      },
      {
        id: 'period',
        header: 'Period',
        width: 180,
        sort: ({ period_end }) => period_end,
        cell: (row) => periodText(row.period_start, row.period_end),
      },
      figure('sales', 'Sales', ({ salesSubtotal }) => salesSubtotal),
      { ...figure('tax', 'Tax collected', ({ taxCollected }) => taxCollected), width: 136 },
      figure('due', 'To pay', ({ netDue }) => netDue),
      {
        id: 'status',
        header: 'Status',
        width: 120,
        sort: ({ status }) => status,
        cell: ({ status }) => (
          <StatusBadge tone={tones[status]}>{status.toUpperCase()}</StatusBadge>
        ),
      },
      {
        id: 'filing',
        header: 'Filing',
        width: 110,
        cell: ({ filing_reference, filed_at }) =>
          filing_reference || (filed_at ? writeShortDay(filed_at.slice(0, 10)) : '—'),
      },
      {
        id: 'step',
        header: 'Next step',
        width: 130,
        hideable: false,
        cell: ({ id, status }) => {
          const next = nextStatus[status]
          if (!next) return <span className="text-muted-foreground">Closed</span>
          const Icon = next === 'filed' ? FileCheck2 : BanknoteArrowUp
          return (
            <Button
              variant="outline"
              size="sm"
              className="h-7"
              disabled={!canPost}
              onClick={() => setOpenedId(id)}
            >
              <Icon aria-hidden /> Mark {next}
            </Button>
          )
        },
      },
    ]
  }, [money, canPost])

  const commandsOf = ({ id, status }: TaxReturn): Command[] => [
    ...(nextStatus[status] && canPost
      ? [
          {
            id: `tax-return.move.${id}`,
            label: `Mark ${nextStatus[status]}`,
            icon: nextStatus[status] === 'filed' ? FileCheck2 : BanknoteArrowUp,
            run: () => setOpenedId(id),
          },
        ]
      : []),
    {
      id: `tax-return.remove.${id}`,
      label: 'Delete',
      icon: Trash2,
      destructive: true,
      available: status === 'computed',
      run: async () => {
        const agreed = await confirm({ title: 'Delete this return?', confirmLabel: 'Delete' })
        if (agreed) await taxReturns.remove(id)
      },
    },
  ]

  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">
          A return fills itself from the books, in the company's currency.
        </p>
        <div className="ml-auto flex flex-wrap items-center gap-2">
          <OpenInSettingsButton panelKey="tax" label="Tax" />
          {canEdit && <CommandButton command={add} size="sm" variant="default" />}
        </div>
      </Toolbar>
      <DataTable
        label="Tax returns"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id}
        fill
        onOpen={({ id }) => setOpenedId(id)}
        rowCommands={canEdit ? commandsOf : undefined}
        empty={
          <EmptyState
            icon={BadgePercent}
            title="No returns yet"
            description="Choose a period, and its sales and taxes are added up for you."
            command={add}
          />
        }
      />
      {isAdding && <TaxReturnForm onClose={() => setIsAdding(false)} />}
      {opened && <TaxReturnDialog taxReturn={opened} onClose={() => setOpenedId(undefined)} />}
    </>
  )
}
