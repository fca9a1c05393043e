import { BookUp } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { canReverse, reversalOf, sbcPosting } from '#lib/grants/postings.ts'
import { toNumber } from '#lib/number.ts'
import { CurrencyPicker } from '../frame/company/CurrencyPicker.tsx'
import { useEquity } from '../frame/EquityProvider.tsx'
import { todayIsoDate } from '../frame/format/useRegionFormatters.ts'
import { JournalPostingRow } from './JournalPostingRow.tsx'
import { type JournalPosting, queueSbcPostings, useJournalPostings } from './journalPostings.ts'

const shownAtMost = 200

/** The expense on its way to the finance ledger. */
export default function FinancePostingsView() {
  const { company, companyId, canEdit, navigate } = useEquity()
  const { postings, query } = useJournalPostings(companyId)
  const [reversing, setReversing] = useState<JournalPosting>()

  return (
    <>
      {!company.ledgra_company_id && (
        <Notice title="This company is not linked to Fiscora">
          Postings wait here until it is. The journal lines for another ledger stand with the
          expense of your grants.
        </Notice>
      )}
      {canEdit && (
        <Section title="Queue a month" description="For an amount that was worked out elsewhere.">
          <ManualPostingForm known={postings} />
        </Section>
      )}
      <Section title="Postings">
        <QueryView
          query={query}
          failure="The postings could not be loaded."
          empty={
            <EmptyState
              icon={BookUp}
              title="Nothing queued yet"
              description="Queue a month’s expense from its schedule, and it will wait here for finance."
              actionLabel="Open expense"
              onAction={() => navigate('grants/expense')}
            />
          }
        >
          {(all) => (
            <ul className="divide-y rounded-lg border bg-card">
              {all.slice(0, shownAtMost).map((posting) => (
                <li key={posting.id}>
                  <JournalPostingRow
                    posting={posting}
                    onReverse={
                      canEdit && canReverse(posting, postings)
                        ? () => setReversing(posting)
                        : undefined
                    }
                  />
                </li>
              ))}
            </ul>
          )}
        </QueryView>
      </Section>
      {reversing && (
        <ReverseDialog
          posting={reversing}
          known={postings}
          onClose={() => setReversing(undefined)}
        />
      )}
    </>
  )
}

interface KnownPostings {
  /** What is queued already. */
  known: readonly JournalPosting[]
}

function ManualPostingForm({ known }: KnownPostings) {
  const { company, settings } = useEquity()
  const [thisYear = '', thisMonth = ''] = todayIsoDate().split('-')
  const [year, setYear] = useState(thisYear)
  const [month, setMonth] = useState(String(Number(thisMonth)))
  const [amount, setAmount] = useState('')
  const [currency, setCurrency] = useState(settings.currency)
  const months = Array.from({ length: 12 }, (_, i) => ({
    value: String(i + 1),
    label: new Date(2000, i).toLocaleDateString(settings.locale, { month: 'long' }),
  }))

  const queueManualSbcPosting = async () => {
    const period = { year: toNumber(year), month: Number(month) }
    if (period.year < 1900 || period.year > 2200) return { year: 'Enter a year such as 2027' }
    const value = toNumber(amount)
    const posting = sbcPosting(period, value, currency, { source: 'manual_ui' })
    if (!posting || value < 0) return { amount: 'Enter a positive amount' }
    await queueSbcPostings(company, [posting], known)
    setAmount('')
  }

  return (
    <Form onSubmit={queueManualSbcPosting}>
      <div className="flex items-start gap-3">
        <Field label="Month" className="w-36">
          <Select options={months} value={month} onValueChange={setMonth} />
        </Field>
        <Field label="Year" name="year" className="w-24">
          <NumericInput noFormat value={year} onChange={setYear} />
        </Field>
        <Field label="Amount" name="amount" className="w-44">
          <NumericInput step="0.01" value={amount} onChange={setAmount} />
        </Field>
        <Field label="Currency" className="w-48">
          <CurrencyPicker value={currency} onChange={setCurrency} />
        </Field>
        <Button type="submit" variant="outline" className="mt-6.5">
          Queue posting
        </Button>
      </div>
    </Form>
  )
}

interface ReverseDialogProps extends KnownPostings {
  posting: JournalPosting
  onClose: () => void
}

function ReverseDialog({ posting, known, onClose }: ReverseDialogProps) {
  const { company } = useEquity()
  const [reason, setReason] = useState('')
  return (
    <FormDialog
      size="sm"
      title="Reverse this posting?"
      description="The opposite entry is queued; both stay on record."
      submitLabel="Queue reversal"
      onSubmit={() => queueSbcPostings(company, [reversalOf(posting, reason.trim())], known)}
      onClose={onClose}
      className="grid-cols-1"
    >
      <Field label="Reason" name="reason">
        <Input required value={reason} onValueChange={setReason} />
      </Field>
    </FormDialog>
  )
}
