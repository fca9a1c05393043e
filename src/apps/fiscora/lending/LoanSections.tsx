import type { ReactNode } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { loanTypes } from '#lib/lending/loanStatus.ts'
import { type LoanForm, loanFigures } from '#lib/lending/validateLoan.ts'
import type { LoanFormState } from './loanForm.ts'

type TextKey = Exclude<keyof LoanForm, 'loan_type'>

function LoanSection({
  title,
  hint,
  children,
}: {
  title: string
  hint?: string
  children: ReactNode
}) {
  return (
    <fieldset className="grid gap-4 @lg:grid-cols-2 rounded-lg border bg-card p-5">
      <legend className="sr-only">{title}</legend>
      <div aria-hidden className="@lg:col-span-2">
        <h3 className="font-semibold text-base">{title}</h3>
        {hint && <p className="text-muted-foreground">{hint}</p>}
      </div>
      {children}
    </fieldset>
  )
}

interface TextFieldProps {
  form: LoanFormState
  name: TextKey
  label: string
  type?: string
  placeholder?: string
  optional?: boolean
}

const TextField = ({ form, name, label, type, placeholder, optional }: TextFieldProps) => (
  <Field label={label} name={name} optional={optional}>
    <Input
      type={type}
      placeholder={placeholder}
      value={form.values[name]}
      onValueChange={(text) => form.set({ [name]: text })}
    />
  </Field>
)

export const LoanCompanySection = ({ form }: { form: LoanFormState }) => (
  <LoanSection title="Company" hint="As it stands in the register.">
    <TextField form={form} name="legal_name" label="Legal Name" />
    <TextField form={form} name="trade_name" label="Trade Name" optional />
    <TextField form={form} name="registration_number" label="Registration Number" optional />
    <TextField form={form} name="country" label="Country" optional />
    <TextField form={form} name="industry" label="Industry" optional />
    <TextField
      form={form}
      name="website"
      label="Website"
      placeholder="https://example.com"
      optional
    />
    <Field label="Employees" name="employee_count" optional>
      <NumericInput
        value={form.values.employee_count}
        step="1"
        onChange={(employee_count) => form.set({ employee_count })}
      />
    </Field>
  </LoanSection>
)

export const LoanRequestSection = ({ form }: { form: LoanFormState }) => (
  <LoanSection title="Loan request">
    <Field label="Kind of loan" name="loan_type">
      <Select
        value={form.values.loan_type}
        options={[...loanTypes]}
        onValueChange={(loan_type) => form.set({ loan_type })}
      />
    </Field>
    <Field label="Amount" name="requested_amount">
      <NumericInput
        value={form.values.requested_amount}
        currency={form.values.currency}
        prefix={form.values.currency}
        onChange={(requested_amount) => form.set({ requested_amount })}
      />
    </Field>
    <Field label="Term" name="term_months">
      <NumericInput
        value={form.values.term_months}
        step="1"
        suffix="months"
        onChange={(term_months) => form.set({ term_months })}
      />
    </Field>
    <Field label="What is it for?" name="purpose" className="@lg:col-span-2">
      <Textarea
        value={form.values.purpose}
        maxLength={5000}
        onChange={({ target }) => form.set({ purpose: target.value })}
      />
    </Field>
  </LoanSection>
)

export const LoanContactSection = ({ form }: { form: LoanFormState }) => (
  <LoanSection title="Contact person" hint="Decisions are mailed to this address.">
    <TextField form={form} name="contact_name" label="Full Name" />
    <TextField form={form} name="contact_title" label="Title" placeholder="CEO, CFO, Owner…" />
    <TextField form={form} name="contact_email" label="Email" type="email" />
    <TextField
      form={form}
      name="contact_phone"
      label="Phone"
      type="tel"
      placeholder="+1 555 000 0000"
    />
  </LoanSection>
)

export const LoanFinancialsSection = ({ form }: { form: LoanFormState }) => (
  <LoanSection title="Financials">
    <Field label="Currency" name="currency">
      <Input
        maxLength={3}
        value={form.values.currency}
        onValueChange={(currency) => form.set({ currency: currency.toUpperCase() })}
      />
    </Field>
    {loanFigures.map(([key, label]) => (
      <Field key={key} label={label} name={key}>
        <NumericInput
          value={form.values[key]}
          currency={form.values.currency}
          onChange={(amount) => form.set({ [key]: amount })}
        />
      </Field>
    ))}
  </LoanSection>
)
