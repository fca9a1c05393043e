import { useQuery } from '@tanstack/react-query'
import { Sparkles, X } from 'lucide-react'
import { useEffect, useMemo, useRef, useState } from 'react'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { useAiCall } from '#core/ai/useAiCall.ts'
import { useAiModels } from '#core/ai/useAiReady.ts'
import { useFilledIn } from '#core/ai/useFilledIn.ts'
import { toBackendError } from '#core/data/errors.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { LookUpContext, useAfterLookUp } from '#core/ui/lookUp.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
import { goToUnreadField } from '#core/ui/unreadField.ts'
import { useSettled } from '#core/ui/useSettled.ts'
import { bookedDigits } from '#lib/currency.ts'
import { type Day, localToday } from '#lib/day.ts'
import {
  type FinanceExpense,
  type PaymentSource,
  paymentSources,
  shownStatus,
  sourceLabels,
} from '#lib/expenses/expenses.ts'
import {
  checkReceiptFields,
  type ParsedReceipt,
  receiptToExpense,
  suggestExpenseCategory,
} from '#lib/expenses/receipts.ts'
import { readFinanceSettings } from '#lib/ledger/financeSettings.ts'
import { numberText, toNumber, typedNumber } from '#lib/number.ts'
import { nameKey, plural } from '#lib/text.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../frame/formats.ts'
import { useActiveCompany } from '../frame/useCompanies.ts'
import { useLeaveGuard, useSettingsDirty } from '../kit/leaving.ts'
import { RecordHead } from '../kit/RecordHead.tsx'
import { shownFailure } from '../kit/shownFailure.ts'
import { useDirtySnapshot } from '../kit/useDirtySnapshot.ts'
import { AccountPicker } from '../ledger/accounts/AccountPicker.tsx'
import { accounts } from '../ledger/accounts/accounts.ts'
import { useProjects } from '../projects/projects.ts'
import { ContactPicker } from '../trade/ContactPicker.tsx'
import { contacts } from '../trade/choices.ts'
import { similarExpenses } from './expenseRecords.ts'
import { useExpenseAccounts } from './PostingPreview.tsx'
import { ChosenReceipt, StoredReceipt } from './ReceiptPane.tsx'
import {
  faultOfReceipt,
  readReceipt,
  receiptTypes,
  removeReceipt,
  storeReceipt,
} from './receiptFiles.ts'
import { useCreateExpense } from './useExpenses.ts'

interface ExpenseEditorProps {
  /** Without one, a new expense. */
  stored?: FinanceExpense
  /** What the new expense begins with. */
  receipt?: File
  /** How many more receipts follow. */
  waiting?: number
  onClose: (saved?: boolean) => void
}

interface Draft {
  date: Day | null
  amount: string
  tax: string
  currency: string
  rate: string
  description: string
  notes: string
  category: string | null
  source: PaymentSource
  paidFrom: string | null
  contact: string | null
  project: string | null
  isBillable: boolean
}

/** An amount as people write it: 84.50, not 84.5. */
const amountText = (amount: number | undefined, currency: string): string =>
  amount ? amount.toFixed(bookedDigits(currency)) : ''

const draftOf = (stored: FinanceExpense | undefined, currency: string): Draft => ({
  date: stored?.date ?? localToday(),
  amount: amountText(stored?.amount, currency),
  tax: amountText(stored?.tax_amount, currency),
  currency: stored?.currency ?? currency,
  rate: numberText(stored?.exchange_rate),
  description: stored?.description ?? '',
  notes: stored?.notes ?? '',
  category: stored?.category_account_id ?? null,
  source: stored?.payment_source ?? 'personal_card',
  paidFrom: stored?.payment_account_id ?? null,
  contact: stored?.contact_id ?? null,
  project: stored?.project_id ?? null,
  isBillable: stored?.is_billable ?? false,
})

const noProject = 'none'

/** An expense beside its receipt, which fills in what it says. ⌘S keeps it, ⌘Enter hands it in. */
export function ExpenseEditor({ stored, receipt, waiting = 0, onClose }: ExpenseEditorProps) {
  const { companyId } = useCompanyContext()
  const company = useActiveCompany()
  const { user } = useAuth()
  const formats = useFinanceFormats()
  const hasModel = useAiModels().length > 0
  const { describe, createExpense } = useCreateExpense()
  const { rows: chart } = accounts.useList(companyId)
  const { categories } = useExpenseAccounts()
  const { rows: people } = contacts.useList(companyId)
  const projects = useProjects().projects.filter(
    ({ id, status }) => status === 'active' || id === stored?.project_id,
  )
  const [draft, setDraft] = useState(() => draftOf(stored, formats.currency))
  const [opened] = useState(stored)
  const [file, setFile] = useState(receipt)
  const [path, setPath] = useState(stored?.receipt_url ?? null)
  const [parsed, setParsed] = useState<ParsedReceipt>()
  const [mistakes, setMistakes] = useState<Partial<Record<keyof Draft | 'all', string>>>({})
  const isOwn = !stored || stored.submitted_by === user?.id
  const set = (changes: Partial<Draft>) => {
    setDraft((now) => ({ ...now, ...changes }))
    setMistakes({})
  }
  const filledIn = useFilledIn(draft, set)

  const isDirty = useDirtySnapshot({ draft, path, file: file?.name }, stored?.id ?? 'new')
  const { setDirty } = useSettingsDirty()
  useLeaveGuard('expense', isDirty || (!stored && file !== undefined))

  const ai = readFinanceSettings(company?.settings, 'ai')
  const mayRead = hasModel && ai.enabled && ai.surfaces.receipt_ocr && !stored
  /** Puts what the receipt says where nothing was typed yet. */
  const fill = (found: ParsedReceipt) => {
    setParsed(found)
    const expense = receiptToExpense({ parsed: found, currency: formats.currency })
    const vendor = people.find(({ name }) => nameKey(name) === nameKey(found.vendor))
    const category = suggestExpenseCategory(found.category, chart)
    // Another receipt says everything anew.
    filledIn.takeBack()
    filledIn.fill({
      ...(found.date && { date: found.date }),
      amount: amountText(expense.amount, expense.currency ?? ''),
      tax: amountText(expense.tax_amount, expense.currency ?? ''),
      // One that nobody knows is asked for.
      currency: expense.currency ?? '',
      description: expense.description,
      notes: expense.notes ?? '',
      ...(vendor && { contact: vendor.id }),
      ...(category && { category: category.id }),
    })
  }
  const reading = useAiCall(
    (asked: File, signal) => readReceipt(asked, companyId!, signal),
    (found) => found && fill(found),
  )
  const { run: read } = reading
  const take = ([next]: File[]) => {
    const fault = next && faultOfReceipt(next)
    if (!next || fault) return setMistakes({ all: fault })
    setFile(next)
    setParsed(undefined)
  }
  useEffect(() => {
    if (file && mayRead) read(file)
  }, [file, mayRead, read])

  const [newId] = useState(() => crypto.randomUUID())
  const isForeign = draft.currency !== formats.currency
  const isPersonal = draft.source === 'personal_card'
  const input = {
    ...(stored ? { id: stored.id } : { new_id: newId }),
    date: draft.date ?? '',
    amount: toNumber(draft.amount),
    tax_amount: toNumber(draft.tax),
    currency: draft.currency,
    exchange_rate: isForeign ? typedNumber(draft.rate) : null,
    description: draft.description,
    notes: draft.notes.trim() || null,
    category_account_id: draft.category,
    payment_source: draft.source,
    payment_account_id: isPersonal ? null : draft.paidFrom,
    contact_id: draft.contact,
    project_id: draft.project,
    is_billable: draft.isBillable && draft.project !== null,
    receipt_url: path ?? (file ? file.name : null),
    ...(parsed?.vendor && { merchant: parsed.vendor }),
  }
  const described = describe(input)
  const asked = useSettled(
    JSON.stringify({
      id: stored?.id,
      date: described.date,
      amount: described.amount,
      currency: described.currency,
      description: described.description,
      receipt_hash: described.receipt_hash,
    }),
    400,
  )
  const { data: alike = [] } = useQuery({
    queryKey: ['fiscora-expenses-alike', companyId, asked],
    queryFn: () => similarExpenses(companyId!, JSON.parse(asked)),
    enabled: Boolean(companyId && draft.date && described.amount > 0),
    meta: { tables: ['ledgra_expenses'] },
  })

  const fields = useRef<HTMLDivElement>(null)
  const save = async (submit: boolean) => {
    if (goToUnreadField(fields.current)) return
    const found: typeof mistakes = {
      ...(!draft.date && { date: 'Enter the date.' }),
      ...(!(input.amount > 0) && { amount: 'Amount must be greater than zero' }),
      ...(!draft.currency && { currency: 'Choose the currency.' }),
      ...(!draft.description.trim() && { description: 'Description is required' }),
      ...(input.tax_amount > input.amount && { tax: 'Tax amount cannot exceed total amount' }),
      ...(submit &&
        !isPersonal &&
        !draft.paidFrom && {
          paidFrom: 'Pick a payment account for company-card or cash expenses',
        }),
    }
    setMistakes(found)
    if (Object.keys(found).length > 0 || !company || !user) return
    let stored_at = path
    try {
      if (file) {
        stored_at = await storeReceipt(file, {
          workspaceId: company.workspace_id,
          companyId: company.id,
          userId: user.id,
        })
      }
      await createExpense({ ...input, receipt_url: stored_at, submit }, { opened })
    } catch (cause) {
      // What was uploaded for an expense that isn't there would only lie around. Where no answer came back, the
      // expense may well be there.
      if (file && stored_at && toBackendError(cause).kind !== 'network') {
        void removeReceipt(stored_at, company.workspace_id)
      }
      setMistakes({ all: shownFailure(cause) })
      return
    }
    const replaced = stored?.receipt_url
    if (isOwn && replaced && replaced !== stored_at) {
      void removeReceipt(replaced, company.workspace_id)
    }
    setDirty('expense', false)
    onClose(true)
  }
  const [lookUps, saveFound] = useAfterLookUp(save)
  /** With the vendor who was typed a moment ago. */
  const saveTyped = (handsIn: boolean) =>
    saveFound(handsIn).catch((cause) => setMistakes({ all: shownFailure(cause) }))
  const isHandedIn = Boolean(stored?.submitted_at) && stored?.status === 'pending'
  const keep: Command = {
    id: 'expense.keep',
    label: !stored || shownStatus(stored) === 'draft' ? 'Save draft' : 'Save',
    shortcut: '⌘S',
    run: () => saveTyped(false),
  }
  const submit: Command = {
    id: 'expense.submit',
    label: 'Submit',
    shortcut: '⌘Enter',
    available: isOwn && !isHandedIn,
    run: () => saveTyped(true),
  }
  useCommands([keep, submit])

  const moneyAccounts = useMemo(
    () =>
      chart.filter(
        ({ is_active, sub_type }) =>
          is_active && ['bank', 'cash', 'credit_card'].includes(sub_type ?? ''),
      ),
    [chart],
  )
  const warnings = [
    ...(parsed ? checkReceiptFields(parsed) : []).map(({ message }) => message),
    ...(described.amount > 0 ? described.policy_violations.map(({ message }) => message) : []),
  ]

  return (
    <div className="flex min-h-0 flex-1 flex-col gap-4">
      <RecordHead
        title={stored ? 'Edit expense' : 'New expense'}
        status={
          waiting > 0 && (
            <span className="text-muted-foreground">
              {plural(waiting, 'more receipt')} after this
            </span>
          )
        }
        back="Back"
        onBack={() => onClose()}
        // On a phone the fields are longer than the screen, and what saves them stays in reach.
        className="max-sm:sticky max-sm:-top-5 max-sm:z-10 max-sm:-mx-2 max-sm:bg-background max-sm:px-2 max-sm:py-2"
      >
        <CommandButton
          command={keep}
          size="sm"
          variant={submit.available ? 'outline' : 'default'}
        />
        {submit.available && <CommandButton command={submit} size="sm" variant="default" />}
      </RecordHead>
      {mistakes.all && <Notice tone="destructive">{mistakes.all}</Notice>}

      <div className="grid min-h-0 grid-cols-1 items-start gap-6 lg:grid-cols-[minmax(0,5fr)_minmax(0,6fr)]">
        <div className="grid gap-3">
          {file ? (
            <ChosenReceipt file={file} />
          ) : path ? (
            <StoredReceipt path={path} />
          ) : (
            <FileDrop
              accept={receiptTypes}
              title="Drop the receipt here, or choose it"
              hint="A picture or a PDF, up to 25 MB"
              onFiles={take}
            />
          )}
          {(file || path) && (isOwn || !path) && (
            <Button
              variant="ghost"
              size="sm"
              className="justify-self-start"
              onClick={() => {
                reading.stop()
                setFile(undefined)
                setPath(null)
                setParsed(undefined)
                // What it said goes with it, also when the next one can't be read.
                filledIn.takeBack()
              }}
            >
              <X aria-hidden /> Another receipt
            </Button>
          )}
        </div>

        <div ref={fields} className="grid grid-cols-6 items-start gap-x-3 gap-y-4">
          {reading.isRunning ? (
            <p
              role="status"
              className="col-span-full flex h-6 items-center gap-2 text-muted-foreground"
            >
              <Spinner /> Reading the receipt…
              <Button variant="link" size="sm" onClick={reading.stop}>
                Fill in by hand
              </Button>
            </p>
          ) : parsed ? (
            <p
              role="status"
              className="col-span-full flex h-6 items-center gap-2 text-muted-foreground"
            >
              <Sparkles aria-hidden className="size-4 text-primary" />
              Filled in from the receipt. Check it before you submit.
            </p>
          ) : (
            file &&
            !stored && (
              <AiNotice error={reading.error} onRetry={() => read(file)} className="col-span-full">
                Fill in the fields by hand; the receipt is kept with them.
              </AiNotice>
            )
          )}

          <div className="col-span-full grid grid-cols-[minmax(0,1fr)_5.5rem_minmax(0,1.3fr)] gap-3">
            <Field label="Amount" error={mistakes.amount}>
              <NumericInput
                value={draft.amount}
                currency={draft.currency}
                autoFocus={!receipt}
                onChange={(amount) => set({ amount })}
              />
            </Field>
            <Field label="Currency" error={mistakes.currency}>
              <CurrencyPicker
                variant="adornment"
                value={draft.currency}
                onChange={(currency) => set({ currency })}
                className="h-8 w-full border border-input bg-field font-normal"
              />
            </Field>
            <Field label="Date" error={mistakes.date}>
              <DatePicker value={draft.date} onValueChange={(date) => set({ date })} />
            </Field>
          </div>
          <Field label="Description" error={mistakes.description} className="col-span-full">
            <Input
              value={draft.description}
              placeholder="What was it for?"
              onValueChange={(description) => set({ description })}
            />
          </Field>
          <Field label="Category" className="col-span-3">
            <AccountPicker
              aria-label="Category"
              accounts={categories}
              value={draft.category}
              onValueChange={(category) => set({ category })}
            />
          </Field>
          <Field label="Tax in it" optional error={mistakes.tax} className="col-span-3">
            <NumericInput
              value={draft.tax}
              currency={draft.currency}
              onChange={(tax) => set({ tax })}
            />
          </Field>
          <Field
            label="Paid with"
            className="col-span-full"
            help={isPersonal ? 'The company pays you back once it is approved.' : undefined}
          >
            <SegmentedControl<PaymentSource>
              label="Paid with"
              value={draft.source}
              options={paymentSources.map((value) => ({ value, label: sourceLabels[value] }))}
              onValueChange={(source) => set({ source })}
            />
          </Field>
          {!isPersonal && (
            <Field label="Account" error={mistakes.paidFrom} className="col-span-full">
              <AccountPicker
                aria-label="Paid from"
                accounts={moneyAccounts}
                value={draft.paidFrom}
                onValueChange={(paidFrom) => set({ paidFrom })}
              />
            </Field>
          )}
          {isForeign && draft.currency && (
            <Field
              label={`${draft.currency} for one ${formats.currency}`}
              optional
              help="Without it, the company's rate of that day counts."
              className="col-span-full"
            >
              <NumericInput
                value={draft.rate}
                step="0.0001"
                noFormat
                onChange={(rate) => set({ rate })}
              />
            </Field>
          )}
          <Field
            label="Vendor"
            optional
            className={projects.length > 0 ? 'col-span-3' : 'col-span-full'}
          >
            <LookUpContext value={lookUps}>
              <ContactPicker
                kind="vendor"
                value={draft.contact}
                onValueChange={(contact) => set({ contact: contact?.id ?? null })}
              />
            </LookUpContext>
          </Field>
          {projects.length > 0 && (
            <Field label="Project" optional className="col-span-3">
              <Select
                value={draft.project ?? noProject}
                options={[
                  { value: noProject, label: 'None' },
                  ...projects.map(({ id, name }) => ({ value: id, label: name })),
                ]}
                onValueChange={(id) => set({ project: id === noProject ? null : id })}
              />
            </Field>
          )}
          {draft.project && (
            // biome-ignore lint/a11y/noLabelWithoutControl: the checkbox inside is the control
            <label className="col-span-full flex items-center gap-2">
              <Checkbox
                checked={draft.isBillable}
                onCheckedChange={(isBillable) => set({ isBillable })}
              />
              Billable to the client
            </label>
          )}
          <Field label="Notes" optional className="col-span-full">
            <Textarea
              rows={2}
              value={draft.notes}
              onChange={({ target }) => set({ notes: target.value })}
            />
          </Field>
          {alike.length > 0 && (
            <Notice tone="warning" title="Handed in already?" className="col-span-full">
              {alike.slice(0, 3).map(({ id, date, description, amount, currency }) => (
                <p key={id}>
                  {description}, {formats.money(amount, currency)}, {formats.day(date)}
                </p>
              ))}
            </Notice>
          )}
          {warnings.length > 0 && (
            <Notice className="col-span-full" title="For whoever approves it">
              {warnings.map((warning) => (
                <p key={warning}>{warning}</p>
              ))}
            </Notice>
          )}
        </div>
      </div>
    </div>
  )
}
