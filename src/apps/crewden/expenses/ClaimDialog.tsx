/*
 * Collects one expense claim in a form and submits it through a database function. Each field
 * lives in its own state, and save first checks them, then stores the receipt if there is one,
 * then sends the claim with the receipt's reference inside. The claim's id is made once when the
 * dialog mounts, so it outlives a failed attempt.
 */
import { useState } from 'react'
import { faultOfReceipt, receiptTypes, storeReceipt } from '#apps/fiscora/public.ts'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { peopleOptions } from '../people/peopleOptions.ts'
import { useCrew } from '../records/useCrew.ts'
import { claimCategories } from './claimCategories.ts'

/** Hands in what somebody paid for the company: their own, or for HR that of others. */
export function ClaimDialog({ onClose }: { onClose: () => void }) {
  const { workspaceId, choices, me } = useCrew()
  const { user } = useAuth()
  // Starts with the first of the user's own person ids, or null when there are none. Only HR gets
  // the picker that changes it; for others this first value is what gets submitted.
  const [who, setWho] = useState(me.person_ids[0] ?? null)
  const [title, setTitle] = useState('')
  const [notes, setNotes] = useState('')
  const [category, setCategory] = useState('general')
  // Kept as text while it is typed and turned into a number only in save.
  const [amount, setAmount] = useState('')
  const [currency, setCurrency] = useState(me.currency)
  const [day, setDay] = useState<Day | null>(localToday())
  const [receipt, setReceipt] = useState<File>()
  // One id for all attempts, so that an answer that got lost makes no second claim.
  const [id] = useState(() => crypto.randomUUID())

  // Returns the mistakes when there are some, otherwise writes the claim and returns nothing. The
  // keys of the mistakes are the names given to the fields below, so renaming one means renaming
  // the other.
  const save = async () => {
    // Without a file this is undefined, which counts as no mistake: the receipt is optional.
    const fault = receipt && faultOfReceipt(receipt)
    const mistakes = {
      who: who ? undefined : 'Choose who paid.',
      title: title.trim() ? undefined : 'Say what it was for.',
      amount: Number(amount) > 0 ? undefined : 'Enter what it cost.',
      receipt: fault,
    }
    // A field in order holds undefined, so a single message is enough to stop here, before
    // anything is uploaded or written.
    if (Object.values(mistakes).some(Boolean)) return mistakes
    await write({
      run: async () => {
        // The receipt is filed under the company that pays this person, so that company is looked
        // up first. Without a receipt, owner stays undefined and the lookup is skipped.
        const owner = receipt && {
          workspaceId: workspaceId!,
          companyId: (await callDatabase('crewden_paying_company', { p_employee_id: who! }))!,
          userId: user!.id,
        }
        // The arguments are evaluated before the call, so the receipt is stored first and a failed
        // upload means no claim is sent. With no owner the spread adds nothing and receipt_url is
        // left out entirely. A note of blanks only is sent as null.
        await callDatabase('crewden_claim_expense', {
          p_employee_id: who!,
          p_claim: {
            new_id: id,
            date: day,
            amount: Number(amount),
            currency,
            description: title.trim(),
            notes: notes.trim() || null,
            claim_category: category,
            ...(owner && { receipt_url: await storeReceipt(receipt, owner) }),
          },
        })
      },
      changes: ['ledgra_expenses'],
      success: 'Expense claim submitted',
    })
  }

  return (
    <FormDialog
      title="Claim an expense"
      description="What you paid yourself. Finance approves it and pays it back."
      submitLabel="Submit claim"
      onSubmit={save}
      onClose={onClose}
    >
      {me.is_hr && (
        <Field label="Who paid" name="who" className="col-span-2">
          <Combobox
            options={peopleOptions(choices)}
            most={100}
            value={who}
            onValueChange={setWho}
          />
        </Field>
      )}
      <Field label="What for" name="title" className="col-span-2">
        <Input placeholder="Train to Leipzig" value={title} onValueChange={setTitle} />
      </Field>
      <Field label="Amount" name="amount">
        <NumericInput
          currency={currency}
          suffix={<CurrencyPicker variant="adornment" value={currency} onChange={setCurrency} />}
          value={amount}
          onChange={setAmount}
        />
      </Field>
      <Field label="Day">
        <DatePicker required value={day} onValueChange={setDay} />
      </Field>
      <Field label="Category" className="col-span-2">
        <Select options={claimCategories} value={category} onValueChange={setCategory} />
      </Field>
      <Field label="Receipt" name="receipt" optional className="col-span-2">
        <FileDrop
          accept={receiptTypes}
          title={receipt?.name ?? 'Drop a picture or a PDF here, or choose one'}
          onFiles={([file]) => setReceipt(file)}
        />
      </Field>
      <Field label="Note" optional className="col-span-2">
        <Textarea value={notes} onChange={(event) => setNotes(event.target.value)} />
      </Field>
    </FormDialog>
  )
}
