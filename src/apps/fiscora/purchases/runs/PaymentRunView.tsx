import { ArrowLeft, CreditCard, FileDown, Trash2, Undo2 } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { removeRow } from '#core/data/records.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import type { Command } from '#core/ui/commands.ts'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Select } from '#core/ui/Select.tsx'
import { plural } from '#lib/text.ts'
import { summarisePaymentRunByVendor } from '#lib/trade/paymentRuns.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useConfirm } from '../../kit/useConfirm.ts'
import { entryAddress } from '../../ledger/journal/useEntryPlace.ts'
import { bankAccounts } from '../../trade/choices.ts'
import { changeDocuments } from '../../trade/documents.ts'
import { exportBankFile, withoutAccount } from './exportBankFile.ts'
import { movePaymentRun, paymentMethods, savePaymentRun, type WholeRun } from './paymentRuns.ts'
import { RunStatus } from './RunStatus.tsx'

interface PaymentRunViewProps {
  run: WholeRun
  onClose: (id?: string) => void
}

const deleteRun = (id: string) =>
  changeDocuments(() => removeRow('ledgra_payment_runs', id), 'Payment run deleted')

export function PaymentRunView({ run, onClose }: PaymentRunViewProps) {
  const formats = useFinanceFormats()
  const confirm = useConfirm()
  const canEdit = useMay('purchases.edit')
  const canPost = useMay('purchases.post')
  const banks = bankAccounts.useList(run.company_id).rows.filter(({ is_active }) => is_active)
  const [missing, setMissing] = useState<string[]>([])
  const [isChoosing, setIsChoosing] = useState(false)
  const [chosen, setChosen] = useState<string>()
  const { id, status, currency, company_id, lines, journal_entry_id } = run
  const number = run.run_number || 'Payment Run'
  const money = (amount: number) => formats.money(amount, currency)
  const vendors = lines.flatMap(({ vendor }) => vendor ?? [])
  const groups = summarisePaymentRunByVendor(lines, vendors)
  const isDraft = status === 'draft'
  const bank = chosen ?? banks[0]?.id

  const commands: (Command | false)[] = [
    isDraft &&
      canEdit && {
        id: 'payment-run.delete',
        label: 'Delete',
        icon: Trash2,
        run: async () => {
          if (!(await confirm({ title: `Delete ${number}?`, confirmLabel: 'Delete' }))) return
          await deleteRun(id)
          onClose()
        },
      },
    status === 'processed' &&
      canPost && {
        id: 'payment-run.void',
        label: 'Take back',
        icon: Undo2,
        run: async () => {
          const agreed = await confirm({
            title: `Take back ${number}?`,
            description: 'Its entry is reversed, and its bills are open again.',
            confirmLabel: 'Take back',
          })
          if (agreed) await movePaymentRun(id, 'void', 'Payment run taken back')
        },
      },
    ['draft', 'processed'].includes(status) &&
      run.payment_method !== 'cheque' &&
      canPost && {
        id: 'payment-run.export',
        label: 'Bank file',
        icon: FileDown,
        run: async () => {
          const lacking = withoutAccount(run)
          setMissing(lacking)
          if (lacking.length === 0) await exportBankFile(run)
        },
      },
    isDraft &&
      canPost && {
        id: 'payment-run.pay',
        label: `Pay ${money(run.total_amount)}`,
        icon: CreditCard,
        run: () =>
          run.bank_account_id ? movePaymentRun(id, 'processed', 'Bills paid') : setIsChoosing(true),
      },
  ]
  const shown = commands.filter((command) => command !== false)
  const facts = [
    ['Payment date', formats.day(run.payment_date)],
    ['Method', paymentMethods.find(({ value }) => value === run.payment_method)?.label],
    ['Paid from', run.bank?.account_name],
    ['Total', money(run.total_amount)],
    [
      'Ledger',
      journal_entry_id && (
        <Link to={entryAddress(journal_entry_id)} className="text-primary hover:underline">
          Journal entry
        </Link>
      ),
    ],
  ] as const
  return (
    <div className="flex flex-col gap-4">
      <div className="flex shrink-0 items-center gap-2">
        <IconButton icon={ArrowLeft} label="Back to the list" onClick={() => onClose()} />
        <h2 className="truncate font-semibold text-lg">{number}</h2>
        <RunStatus status={status} />
        <div className="ml-auto flex gap-2">
          {shown.map((command, index) => (
            <CommandButton
              key={command.id}
              command={command}
              size="sm"
              variant={index === shown.length - 1 ? 'default' : 'ghost'}
            />
          ))}
        </div>
      </div>
      {missing.length > 0 && (
        <Notice
          tone="warning"
          title={`The bank can't be told where to pay ${plural(missing.length, 'vendor')}`}
        >
          Enter an IBAN, or an account and routing number, with {missing.join(', ')}.
        </Notice>
      )}
      <dl className="flex shrink-0 flex-wrap gap-x-10 gap-y-3 [&_dt]:text-muted-foreground [&_dt]:text-xs">
        {facts.map(
          ([label, value]) =>
            value && (
              <div key={label}>
                <dt>{label}</dt>
                <dd>{value}</dd>
              </div>
            ),
        )}
      </dl>
      {groups.map(({ vendor_id, vendor_name, total, bill_count }) => (
        <section key={vendor_id} className="shrink-0 rounded-lg border bg-card">
          <header className="flex h-10 items-center gap-3 border-b px-3">
            <h3 className="min-w-0 truncate font-semibold">{vendor_name}</h3>
            <span className="flex-1 text-muted-foreground">{plural(bill_count, 'bill')}</span>
            <span className="font-semibold tabular-nums">{money(total)}</span>
          </header>
          <ul className="divide-y">
            {lines
              .filter((line) => line.vendor_id === vendor_id)
              .map((line) => (
                <li key={line.id} className="flex h-9 items-center gap-4 px-3">
                  <Link
                    to={`/fiscora/bills/${line.bill_id}`}
                    className="text-primary hover:underline"
                  >
                    {line.bill?.bill_number}
                  </Link>
                  <span className="flex-1 text-muted-foreground">
                    {line.bill && `Due ${formats.day(line.bill.due_date)}`}
                  </span>
                  <span className="tabular-nums">{money(line.amount)}</span>
                </li>
              ))}
          </ul>
        </section>
      ))}
      {isChoosing && (
        <FormDialog
          title={`Pay ${money(run.total_amount)}`}
          submitLabel="Pay"
          size="sm"
          canSubmit={bank !== undefined}
          onSubmit={async () =>
            void (await savePaymentRun(company_id, { id, bank_account_id: bank }, undefined, true))
          }
          onClose={() => setIsChoosing(false)}
        >
          <Field label="Select the bank account to pay from">
            <Select
              value={bank ?? null}
              placeholder="No bank account yet"
              options={banks.map(({ id: value, account_name }) => ({ value, label: account_name }))}
              onValueChange={setChosen}
            />
          </Field>
        </FormDialog>
      )}
    </div>
  )
}
