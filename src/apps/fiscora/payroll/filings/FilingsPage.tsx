import { FileCheck2, Plus, ReceiptText, Trash2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { localToday } from '#lib/day.ts'
import { findPayrollCountry, payrollCountries } from '#lib/payroll/countries.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useConfirm } from '../../kit/useConfirm.ts'
import { FilingDialog } from './FilingDialog.tsx'
import { type Filing, filings, markFiled } from './filings.ts'

export default function FilingsPage() {
  const { companyId } = useCompanyContext()
  const { query } = filings.useList(companyId)
  const { money, day } = useFinanceFormats()
  const confirm = useConfirm()
  const canEdit = useMay('payroll.edit')
  const [opened, setOpened] = useState<Filing | 'new'>()
  const [filed, setFiled] = useState<Filing>()
  const [reference, setReference] = useState('')
  const add: Command = {
    id: 'filing.add',
    label: 'Add filing',
    icon: Plus,
    shortcut: 'n',
    available: canEdit,
    run: () => setOpened('new'),
  }
  useCommands([add])

  const columns = useMemo<Column<Filing>[]>(() => {
    const today = localToday()
    return [
      { id: 'form', header: 'Form', sort: (row) => row.form_name, cell: (row) => row.form_name },
      {
        id: 'country',
        header: 'Country',
        hidden: true,
        cell: ({ country }) => payrollCountries[findPayrollCountry(country) ?? 'US'].name,
      },
      {
        id: 'period',
        header: 'Period',
        sort: ({ period_end }) => period_end,
        cell: ({ period_start, period_end }) =>
          period_start ? `${day(period_start)} – ${day(period_end)}` : day(period_end),
      },
      {
        id: 'due',
        header: 'Due',
        width: 130,
        sort: ({ due_date }) => due_date,
        cell: ({ due_date, status }) =>
          due_date && (
            <span
              className={status === 'draft' && due_date < today ? 'text-destructive' : undefined}
            >
              {day(due_date)}
            </span>
          ),
      },
      {
        id: 'amount',
        header: 'Amount',
        width: 140,
        align: 'right',
        sort: ({ amount }) => amount,
        cell: ({ amount, country }) =>
          amount === null
            ? '—'
            : money(amount, payrollCountries[findPayrollCountry(country) ?? 'US'].currency),
      },
      {
        id: 'status',
        header: 'Status',
        width: 110,
        sort: ({ status }) => status,
        cell: ({ status }) =>
          status === 'filed' ? (
            <StatusBadge tone="success">Filed</StatusBadge>
          ) : (
            <StatusBadge>To file</StatusBadge>
          ),
      },
      { id: 'reference', header: 'Reference', cell: ({ reference_no }) => reference_no ?? '—' },
    ]
  }, [money, day])
  const commandsOf = (filing: Filing): Command[] => [
    {
      id: `filing.file.${filing.id}`,
      label: 'Mark as filed',
      icon: FileCheck2,
      available: filing.status === 'draft',
      run: () => {
        setReference(filing.reference_no ?? '')
        setFiled(filing)
      },
    },
    {
      id: `filing.remove.${filing.id}`,
      label: 'Delete',
      icon: Trash2,
      destructive: true,
      run: async () => {
        const agreed = await confirm({
          title: `Delete ${filing.form_name}?`,
          confirmLabel: 'Delete',
        })
        if (agreed) await filings.remove(filing.id)
      },
    },
  ]

  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">What is reported to the authorities, and when.</p>
        {canEdit && <CommandButton command={add} size="sm" variant="default" className="ml-auto" />}
      </Toolbar>
      <DataTable
        label="Filings"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id}
        fill
        onOpen={canEdit ? setOpened : undefined}
        rowCommands={canEdit ? commandsOf : undefined}
        empty={
          <EmptyState
            icon={ReceiptText}
            title="No filings yet"
            description="Keep each report with its amount, its day and its reference."
            command={add}
          />
        }
      />
      {opened && (
        <FilingDialog
          filing={opened === 'new' ? undefined : opened}
          onClose={() => setOpened(undefined)}
        />
      )}
      {filed && (
        <FormDialog
          title={`File ${filed.form_name}`}
          submitLabel="Mark as filed"
          size="sm"
          onSubmit={async () => void (await markFiled(filed.id, reference))}
          onClose={() => setFiled(undefined)}
        >
          <Field label="Reference" optional help="What the authority answered with.">
            <Input value={reference} onValueChange={setReference} />
          </Field>
        </FormDialog>
      )}
    </>
  )
}
