import { FileUp } from 'lucide-react'
import { useRef, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Collapsible } from '#core/ui/Collapsible.tsx'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { localToday } from '#lib/day.ts'
import { withFreeNotes } from '#lib/notes/blocks.ts'
import { numberText } from '#lib/number.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { MoneyInput } from '../parts/MoneyInput.tsx'
import { TermField } from '../parts/TermField.tsx'
import { useFigures } from '../parts/useFigures.ts'
import { addedBefore } from '../records/addedBefore.ts'
import { type SafeInstrument, safeRecords } from '../records/safes.ts'
import { instrumentType, instrumentTypes } from './instrumentTypes.ts'
import { importPresetFile } from './presets/importPresetFile.tsx'
import type { SafePreset } from './presets/presetFile.ts'
import { presetCapTypeConflict } from './presets/presetForm.ts'
import { SafeOutcome } from './SafeOutcome.tsx'
import {
  buildSafeRecord,
  changeInstrumentType,
  checkSafeForm,
  emptySafeForm,
  formOfSafe,
  instrumentTermsOf,
  isNoteForm,
  type SafeFormValues,
  warrantNote,
} from './safeForm.ts'
import { TermWarnings } from './TermWarnings.tsx'

interface SafeDialogProps {
  /** None adds an instrument. */
  safe?: SafeInstrument
  onClose: () => void
}

/** The terms of a SAFE or note, and what they would give its investor today. */
export function SafeDialog({ safe, onClose }: SafeDialogProps) {
  const { companyId, settings, format } = useEquity()
  const { formatPrice } = useFigures()
  const offered = instrumentTypes[settings.region]
  const [form, setForm] = useState<SafeFormValues>(() =>
    safe
      ? formOfSafe(safe)
      : {
          ...emptySafeForm(offered[0]?.value),
          issue_date: localToday(),
          valuation_cap: numberText(settings.safes.defaultCap),
          discount_percent: numberText(settings.safes.defaultDiscount),
        },
  )
  const [currency, setCurrency] = useState(safe?.currency ?? settings.currency)
  const [id] = useState(() => crypto.randomUUID())
  const [preset, setPreset] = useState<SafePreset>()
  const [confirmed, setConfirmed] = useState(false)
  const [showsValuations, setShowsValuations] = useState(false)
  const file = useRef<HTMLInputElement>(null)
  const set = (change: Partial<SafeFormValues>) => setForm((before) => ({ ...before, ...change }))

  const isNote = isNoteForm(form)
  const check = checkSafeForm(form)
  const ownCurrency = currency === settings.currency ? null : currency
  const money = { currency }
  // A type that the company's region doesn't offer any more stays with the instrument that has it.
  const types = offered.some(({ value }) => value === form.instrument_type)
    ? offered
    : [...offered, instrumentType(form.instrument_type)]

  const saveInstrument = async () => {
    if (!check.ok) {
      toast.error('Please fix the highlighted errors before saving.', { id: 'safe-save' })
      return check.errors
    }
    const conflict = presetCapTypeConflict(preset, form.cap_type)
    if (conflict) {
      const { message, description } = conflict
      toast.error(message, { id: 'safe-save-cap-type-mismatch', description })
      return { cap_type: 'The imported preset says otherwise.' }
    }
    if (check.warnings.length > 0 && !confirmed) {
      toast.warning('Please review the warnings, then check the box to confirm and save.', {
        id: 'safe-save',
      })
      return { confirmed: 'Not confirmed yet.' }
    }
    if (safe) {
      const terms = {
        ...instrumentTermsOf(form, isNote),
        currency: ownCurrency,
        notes: withFreeNotes(safe.notes, form.notes),
      }
      await safeRecords.save(safe, { company_id: companyId, ...terms })
      return
    }
    const record = buildSafeRecord(companyId, form, isNote)
    const warrant = warrantNote(form, (amount) => formatPrice(amount, ownCurrency))
    const notes = [record.notes, warrant].filter(Boolean).join('\n\n') || null
    const row = { ...record, id, currency: ownCurrency, notes }
    await safeRecords.save(await addedBefore('sharewick_safes', id), row)
  }

  const importPreset = async (chosen: File | undefined) => {
    const values = types.map(({ value }) => value)
    const imported = await importPresetFile(chosen, form, values)
    if (!imported) return
    const { investment_amount: amount } = imported.form
    setForm(
      isNoteForm(imported.form) ? { ...imported.form, principal_amount: amount } : imported.form,
    )
    setPreset(imported.preset)
  }

  return (
    <FormDialog
      title={safe ? `Terms of ${safe.investor_name}` : 'Add a SAFE or note'}
      submitLabel={safe ? 'Save' : 'Add'}
      onSubmit={saveInstrument}
      onClose={onClose}
      aside={
        !safe && (
          <>
            <Button variant="ghost" onClick={() => file.current?.click()}>
              <FileUp aria-hidden />
              Fill from a preset
            </Button>
            <input
              ref={file}
              type="file"
              hidden
              aria-label="Preset file"
              accept=".json"
              onChange={(event) => {
                void importPreset(event.target.files?.[0])
                // The same file may be chosen again.
                event.target.value = ''
              }}
            />
          </>
        )
      }
    >
      <Field label="Instrument" name="instrument_type">
        <Select
          options={types.map(({ value, label }) => ({ value, label }))}
          value={form.instrument_type}
          onValueChange={(type) => setForm((before) => changeInstrumentType(before, type))}
        />
      </Field>
      <Field label="Currency">
        <CurrencyPicker value={currency} onChange={setCurrency} />
      </Field>
      <Field label="Investor" name="investor_name">
        <Input
          value={form.investor_name}
          onValueChange={(investor_name) => set({ investor_name })}
        />
      </Field>
      <Field label="E-mail" name="investor_email" optional>
        <Input
          type="email"
          value={form.investor_email}
          onValueChange={(investor_email) => set({ investor_email })}
        />
      </Field>
      {isNote ? (
        <Field label="Principal" name="principal_amount">
          <MoneyInput
            {...money}
            value={form.principal_amount}
            onChange={(principal_amount) => set({ principal_amount })}
          />
        </Field>
      ) : (
        <Field label="Amount" name="investment_amount">
          <MoneyInput
            {...money}
            value={form.investment_amount}
            onChange={(investment_amount) => set({ investment_amount })}
          />
        </Field>
      )}
      <Field label="Issue date" name="issue_date">
        <DatePicker
          value={form.issue_date || null}
          onValueChange={(day) => set({ issue_date: day ?? '' })}
        />
      </Field>
      <TermField term="valuation_cap" label="Valuation cap" name="valuation_cap">
        <MoneyInput
          {...money}
          value={form.valuation_cap}
          onChange={(valuation_cap) => set({ valuation_cap })}
        />
      </TermField>
      <TermField term="post_money_safe" label="The cap counts" name="cap_type">
        <Select
          options={[
            { value: 'post_money', label: 'Post-money' },
            { value: 'pre_money', label: 'Pre-money' },
          ]}
          value={form.cap_type}
          onValueChange={(cap_type) => set({ cap_type })}
        />
      </TermField>
      <TermField term="discount" label="Discount" name="discount_percent">
        <NumericInput
          step="any"
          suffix="%"
          value={form.discount_percent}
          onChange={(discount_percent) => set({ discount_percent })}
        />
      </TermField>
      <TermField term="maturity_date" label="Maturity date" name="maturity_date">
        <DatePicker
          value={form.maturity_date || null}
          onValueChange={(day) => set({ maturity_date: day ?? '' })}
        />
      </TermField>
      {(isNote || form.interest_rate) && (
        <Field label="Interest" name="interest_rate">
          <NumericInput
            step="any"
            suffix="% a year"
            value={form.interest_rate}
            onChange={(interest_rate) => set({ interest_rate })}
          />
        </Field>
      )}
      {isNote && (
        <>
          <Field label="Interest is" name="interest_accrual">
            <Select
              options={[
                { value: 'simple', label: 'Simple' },
                { value: 'compound', label: 'Compound' },
              ]}
              value={form.interest_accrual}
              onValueChange={(interest_accrual) => set({ interest_accrual })}
            />
          </Field>
          {form.interest_accrual === 'compound' && (
            <Field label="Compounded" name="interest_compounding_periods_per_year">
              <NumericInput
                suffix="times a year"
                value={form.interest_compounding_periods_per_year}
                onChange={(periods) => set({ interest_compounding_periods_per_year: periods })}
              />
            </Field>
          )}
          <TermField
            term="qualified_financing"
            label="Converts from a round of"
            name="qualified_financing_threshold"
          >
            {/* Rounds are in the company's currency, whatever the note is in. */}
            <MoneyInput
              value={form.qualified_financing_threshold}
              onChange={(threshold) => set({ qualified_financing_threshold: threshold })}
            />
          </TermField>
        </>
      )}
      <div className="col-span-2 flex gap-6">
        <Checkbox
          label="Most favored nation"
          checked={form.is_mfn}
          onCheckedChange={(is_mfn) => set({ is_mfn })}
        />
        <Checkbox
          label="Pro rata right"
          checked={form.is_pro_rata}
          onCheckedChange={(is_pro_rata) => set({ is_pro_rata })}
        />
      </div>
      <Collapsible
        title="Valuations stated by the instrument"
        // What a preset brought along must not be saved unseen.
        open={showsValuations || Boolean(form.pre_money_valuation || form.post_money_valuation)}
        onOpenChange={setShowsValuations}
        className="col-span-2"
      >
        <div className="grid grid-cols-2 items-start gap-4">
          <Field label="Pre-money valuation" name="pre_money_valuation">
            <MoneyInput
              {...money}
              value={form.pre_money_valuation}
              onChange={(pre_money_valuation) => set({ pre_money_valuation })}
            />
          </Field>
          <Field label="Post-money valuation" name="post_money_valuation">
            <MoneyInput
              {...money}
              value={form.post_money_valuation}
              onChange={(post_money_valuation) => set({ post_money_valuation })}
            />
          </Field>
        </div>
      </Collapsible>
      {!safe && (
        <Collapsible title="Comes with a warrant" className="col-span-2">
          <div className="grid grid-cols-3 max-sm:grid-cols-2 items-start gap-4">
            <Field label="Exercise price">
              <MoneyInput
                perShare
                {...money}
                value={form.warrant_exercise_price}
                onChange={(warrant_exercise_price) => set({ warrant_exercise_price })}
              />
            </Field>
            <Field label="Exercise">
              <Select
                options={[
                  { value: 'cash', label: 'Paid in cash' },
                  { value: 'net', label: 'Net' },
                ]}
                value={form.warrant_exercise_type}
                onValueChange={(warrant_exercise_type) => set({ warrant_exercise_type })}
              />
            </Field>
            <Field label="Expires">
              <DatePicker
                value={form.warrant_expiry_date || null}
                onValueChange={(day) => set({ warrant_expiry_date: day ?? '' })}
              />
            </Field>
          </div>
          <p className="mt-2 text-muted-foreground text-xs">
            Kept with the notes. Its shares belong in the register of warrants.
          </p>
        </Collapsible>
      )}
      <Field label="Notes" name="notes" optional className="col-span-2">
        <Textarea value={form.notes} onChange={(event) => set({ notes: event.target.value })} />
      </Field>
      {safe?.status !== 'converted' && (
        <SafeOutcome safe={safe} terms={check.values} currency={ownCurrency} />
      )}
      {check.values.investment_amount! > 0 && check.warnings.length > 0 && (
        <TermWarnings
          warnings={check.warnings}
          values={check.values}
          formatCurrency={(amount) => format.formatCurrency(amount, currency)}
          confirmed={confirmed}
          onConfirm={setConfirmed}
        />
      )}
    </FormDialog>
  )
}
