import { CreditCard, FileDown, Trash2, Undo2 } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { removeRow } from '#core/data/records.ts'
import type { Command } from '#core/ui/commands.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { plural } from '#lib/text.ts'
import { summarisePaymentRunByVendor } from '#lib/trade/paymentRuns.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { type Fact, Facts } from '../../kit/Facts.tsx'
import { RecordHead } from '../../kit/RecordHead.tsx'
import { useConfirm } from '../../kit/useConfirm.ts'
import { useTakeBack } from '../../kit/useConfirmOn.tsx'
import { PostedEntryLink } from '../../ledger/journal/PostedEntryLink.tsx'
import { changeDocuments } from '../../trade/documents.ts'
import { usePayingBanks } from '../../trade/PayFromSelect.tsx'
import { PayFromDialog } from '../../trade/runs/PayFromDialog.tsx'
import { RunGroup } from '../../trade/runs/RunGroup.tsx'
import { RunStatus } from '../../trade/runs/RunStatus.tsx'
import { exportBankFile, withoutAccount } from './exportBankFile.ts'
import {
  movePaymentRun,
  paymentMethods,
  savePaymentRun,
  stateOf,
  type WholeRun,
} from './paymentRuns.ts'

interface PaymentRunViewProps {
  run: WholeRun
  onClose: (id?: string) => void
}

const deleteRun = (id: string) =>
  changeDocuments(() => removeRow('ledgra_payment_runs', id), 'Payment run deleted')

export function PaymentRunView({ run, onClose }: PaymentRunViewProps) {
  const formats = useFinanceFormats()
  const confirm = useConfirm()
  const askToTakeBack = useTakeBack()
  const canEdit = useMay('purchases.edit')
  const canPost = useMay('purchases.post')
  const banks = usePayingBanks(run.company_id)
  const [isChoosing, setIsChoosing] = useState(false)
  const { id, status, currency, company_id, lines, journal_entry_id } = run
  const number = run.run_number || 'Payment Run'
  const money = (amount: number) => formats.money(amount, currency)
  const vendors = lines.flatMap(({ vendor }) => vendor ?? [])
  const groups = summarisePaymentRunByVendor(lines, vendors)
  const isDraft = status === 'draft'
  const hasFile = ['draft', 'processed'].includes(status) && run.payment_method !== 'cheque'
  // Said before anything is booked as paid that the bank can't pay.
  const missing = hasFile ? withoutAccount(run) : []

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
          const agreed = await askToTakeBack(
            {
              title: `Take back ${number}?`,
              description: 'Its entry is reversed, and its bills are open again.',
              confirmLabel: 'Take back',
            },
            run.journal_entry_id,
          )
          if (agreed) await movePaymentRun(id, 'void', 'Payment run taken back', agreed)
        },
      },
    hasFile &&
      canPost && {
        id: 'payment-run.export',
        label: 'Bank file',
        icon: FileDown,
        available: missing.length === 0,
        run: () => exportBankFile(run),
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
  const facts: Fact[] = [
    ['Payment date', formats.day(run.payment_date)],
    ['Method', paymentMethods.find(({ value }) => value === run.payment_method)?.label],
    ['Paid from', banks.find((bank) => bank.id === run.bank_account_id)?.account_name],
    ['Total', money(run.total_amount)],
    ['Ledger', journal_entry_id && <PostedEntryLink id={journal_entry_id} />],
  ]
  return (
    <div className="flex flex-col gap-4">
      <RecordHead
        title={number}
        status={<RunStatus status={stateOf(run)} />}
        onBack={() => onClose()}
        commands={shown}
        hasNext={shown.length > 1}
      />
      {missing.length > 0 && (
        <Notice
          tone="warning"
          title={`The bank can't be told where to pay ${plural(missing.length, 'vendor')}`}
        >
          Enter an IBAN, or an account and routing number, with {missing.join(', ')}.
        </Notice>
      )}
      <Facts facts={facts} />
      {groups.map(({ vendor_id, vendor_name, total, bill_count }) => (
        <RunGroup
          key={vendor_id}
          title={vendor_name}
          count={plural(bill_count, 'bill')}
          total={money(total)}
          lines={lines.filter((line) => line.vendor_id === vendor_id)}
          line={(line) => (
            <>
              <Link to={`/fiscora/bills/${line.bill_id}`} className="text-primary hover:underline">
                {line.bill?.bill_number}
              </Link>
              <span className="flex-1 text-muted-foreground">
                {line.bill && `Due ${formats.day(line.bill.due_date)}`}
              </span>
              <span className="tabular-nums">{money(line.amount)}</span>
            </>
          )}
        />
      ))}
      {isChoosing && (
        <PayFromDialog
          run={run}
          banks={banks}
          label="Select the bank account to pay from"
          submitLabel="Pay"
          onPay={(bank) =>
            savePaymentRun(company_id, { id, bank_account_id: bank }, undefined, true)
          }
          onClose={() => setIsChoosing(false)}
        />
      )}
    </div>
  )
}
