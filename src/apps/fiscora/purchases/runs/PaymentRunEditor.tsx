import { useQuery } from '@tanstack/react-query'
import { CreditCard } from 'lucide-react'
import { useRef, useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { goToUnreadField } from '#core/ui/unreadField.ts'
import { bookedDigits } from '#lib/currency.ts'
import { roundTo, sum, toNumber } from '#lib/number.ts'
import { plural } from '#lib/text.ts'
import { selectPayableBills, validatePaymentRun } from '#lib/trade/paymentRuns.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { RecordHead } from '../../kit/RecordHead.tsx'
import { shownFailure } from '../../kit/shownFailure.ts'
import { RunTermsFields, useRunTerms } from '../../trade/runs/RunTerms.tsx'
import { paymentMethods, savePaymentRun, unpaidBills } from './paymentRuns.ts'

/** The bills to pay, chosen among those that are due, and from where. */
export function PaymentRunEditor({ onClose }: { onClose: (id?: string) => void }) {
  const { companyId } = useCompanyContext()
  const formats = useFinanceFormats()
  const canPost = useMay('purchases.post')
  const query = useQuery(unpaidBills(companyId))
  const terms = useRunTerms(companyId, query.data)
  const { header } = terms
  const { currency } = header
  const [dueBy, setDueBy] = useState<string | null>(null)
  /** What is paid on each bill; one that isn't here is left out. */
  const [amounts, setAmounts] = useState<Readonly<Record<string, string>>>({})
  const [mistakes, setMistakes] = useState<string[]>([])

  const all = query.data ?? []
  const bills = selectPayableBills(all, { runCurrency: currency, dueBy })
  const digits = bookedDigits(currency)
  const lines = bills
    .filter(({ id }) => id in amounts)
    .map(({ id }) => ({ bill_id: id, amount: toNumber(amounts[id]) }))
  const total = roundTo(sum(lines.map(({ amount }) => amount)), digits)
  const toggle = (ids: readonly string[], on: boolean) =>
    setAmounts((now) => {
      const next = { ...now }
      for (const id of ids) {
        const due = all.find((bill) => bill.id === id)?.amount_due ?? 0
        if (on) next[id] ??= due.toFixed(digits)
        else delete next[id]
      }
      return next
    })

  const page = useRef<HTMLDivElement>(null)
  const save = async (isPaid: boolean) => {
    if (goToUnreadField(page.current)) return
    const found = validatePaymentRun({ header, lines, bills: all }).map(({ message }) => message)
    setMistakes(found)
    if (found.length > 0 || !companyId) return
    try {
      const run = await savePaymentRun(
        companyId,
        { ...header, payment_date: header.payment_date! },
        lines,
        isPaid,
      )
      onClose(run.id)
    } catch (cause) {
      setMistakes([shownFailure(cause)])
    }
  }
  const keep: Command = {
    id: 'payment-run.draft',
    label: 'Save draft',
    shortcut: '⌘S',
    run: () => save(false),
  }
  const pay: Command = {
    id: 'payment-run.pay',
    label: lines.length > 0 ? `Pay ${formats.money(total, currency)}` : 'Pay',
    shortcut: '⌘Enter',
    available: canPost && lines.length > 0 && terms.isReady,
    run: () => save(true),
  }
  useCommands([keep, pay])

  return (
    <div ref={page} className="flex min-h-0 flex-1 flex-col gap-4">
      <RecordHead title="New payment run" onBack={() => onClose()}>
        <CommandButton command={keep} size="sm" />
        <CommandButton command={pay} size="sm" variant="default" />
      </RecordHead>
      <RunTermsFields
        terms={terms}
        methods={paymentMethods}
        onCurrencyChange={() => setAmounts({})}
        className="grid-cols-4"
      >
        <Field label="Due until" optional help="Overdue bills always show.">
          <DatePicker value={dueBy} onValueChange={setDueBy} />
        </Field>
      </RunTermsFields>
      {mistakes.length > 0 && (
        <Notice tone="destructive" className="shrink-0">
          {mistakes.map((mistake) => (
            <p key={mistake}>{mistake}</p>
          ))}
        </Notice>
      )}
      <QueryView query={query} failure="The bills could not be loaded.">
        {() =>
          bills.length === 0 ? (
            <EmptyState
              icon={CreditCard}
              title="Nothing to pay"
              description="Bills show here once they are posted, until they are paid."
            />
          ) : (
            <div className="min-h-0 shrink overflow-auto rounded-lg border bg-card">
              <table className="w-full [&_td]:px-3 [&_td]:py-1 [&_th]:px-3 [&_th]:font-medium [&_th]:text-muted-foreground [&_th]:text-xs">
                <thead className="sticky top-0 z-10 bg-card shadow-[0_1px_0_var(--border)]">
                  <tr className="h-9 text-left">
                    <th className="w-10">
                      <Checkbox
                        aria-label="All bills"
                        checked={lines.length === bills.length}
                        indeterminate={lines.length > 0 && lines.length < bills.length}
                        onCheckedChange={(on) =>
                          toggle(
                            bills.map(({ id }) => id),
                            on,
                          )
                        }
                      />
                    </th>
                    <th>Bill</th>
                    <th>Vendor</th>
                    <th>Due</th>
                    <th className="whitespace-nowrap text-right">Balance due</th>
                    <th className="w-36 text-right">Paid now</th>
                  </tr>
                </thead>
                <tbody className="divide-y">
                  {bills.map(({ id, bill_number, contact, due_date, amount_due }) => (
                    <tr key={id} className="h-10">
                      <td>
                        <Checkbox
                          aria-label={`Pay ${bill_number}`}
                          checked={id in amounts}
                          onCheckedChange={(on) => toggle([id], on)}
                        />
                      </td>
                      <td className="whitespace-nowrap font-medium">{bill_number}</td>
                      <td>{contact?.name ?? '—'}</td>
                      <td>{formats.day(due_date)}</td>
                      <td className="text-right tabular-nums">
                        {formats.money(amount_due ?? 0, currency)}
                      </td>
                      <td>
                        {id in amounts && (
                          <NumericInput
                            aria-label={`Paid on ${bill_number}`}
                            value={amounts[id]!}
                            currency={currency}
                            onChange={(value) => setAmounts((now) => ({ ...now, [id]: value }))}
                          />
                        )}
                      </td>
                    </tr>
                  ))}
                </tbody>
              </table>
            </div>
          )
        }
      </QueryView>
      {lines.length > 0 && (
        <p className="shrink-0 text-right text-muted-foreground">
          {plural(lines.length, 'bill')},{' '}
          <span className="font-semibold text-foreground tabular-nums">
            {formats.money(total, currency)}
          </span>
        </p>
      )}
    </div>
  )
}
