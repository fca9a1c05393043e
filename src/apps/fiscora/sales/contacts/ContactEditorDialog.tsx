import { useQuery } from '@tanstack/react-query'
import { useRef, useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { formErrors } from '#lib/fieldIssues.ts'
import { readFinanceSettings } from '#lib/ledger/financeSettings.ts'
import { numberText, toNumber, typedNumber } from '#lib/number.ts'
import { readObject, readText } from '#lib/read.ts'
import { validateContact } from '#lib/trade/contacts.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import type { FinanceContact } from '../../trade/ContactPicker.tsx'
import { contacts } from '../../trade/choices.ts'
import {
  bankDetailFields,
  bankDetailsOf,
  saveBankDetails,
  type TypedBankDetails,
} from './bankDetails.ts'
import type { ContactKind } from './ContactsPage.tsx'

const addressKeys = ['street', 'city', 'state', 'zip', 'country'] as const
type Address = Record<(typeof addressKeys)[number], string>
const addressLabels: Address = {
  street: 'Street',
  city: 'City',
  state: 'State or region',
  zip: 'Postal code',
  country: 'Country',
}

function readAddress(stored: unknown): Address {
  const from = readObject(stored)
  return {
    street: readText(from.street, '') || readText(from.line1, ''),
    city: readText(from.city, ''),
    state: readText(from.state, '') || readText(from.region, ''),
    zip: readText(from.zip, '') || readText(from.postal_code, ''),
    country: readText(from.country, ''),
  }
}

const taxTreatments = [
  { value: '', label: 'As usual' },
  { value: 'registered', label: 'Registered for tax' },
  { value: 'unregistered', label: 'Not registered' },
  { value: 'reverse_charge', label: 'Reverse charge' },
  { value: 'overseas', label: 'Abroad' },
  { value: 'exempt', label: 'Exempt' },
]

const filled = (text: string) => text.trim() || null

interface ContactEditorDialogProps {
  kind: ContactKind
  contact?: FinanceContact
  onClose: () => void
}

export function ContactEditorDialog({ kind, contact, onClose }: ContactEditorDialogProps) {
  const { companyId } = useCompanyContext()
  const formats = useFinanceFormats()
  const maySeeBank = useMay('purchases.view')
  const mayBuy = useMay('purchases.edit')
  const mayPay = useMay('purchases.post')
  const [id] = useState(() => contact?.id ?? crypto.randomUUID())
  const added = useRef<FinanceContact>(undefined)
  const { data: details } = useQuery(bankDetailsOf(maySeeBank ? contact?.id : undefined))
  const [bank, setBank] = useState<TypedBankDetails>({})
  const { rows } = contacts.useList(companyId)
  const terms = readFinanceSettings(useActiveCompany()?.settings, 'invoicing').payment_terms_days
  const [values, setValues] = useState(() => ({
    customer_type: contact?.customer_type ?? 'business',
    contact_type: contact?.contact_type ?? kind,
    name: contact?.name ?? '',
    company_name: contact?.company_name ?? '',
    display_name_secondary: contact?.display_name_secondary ?? '',
    salutation: contact?.salutation ?? '',
    first_name: contact?.first_name ?? '',
    last_name: contact?.last_name ?? '',
    email: contact?.email ?? '',
    work_phone: contact?.work_phone ?? '',
    mobile_phone: contact?.mobile_phone ?? contact?.phone ?? '',
    customer_language: contact?.customer_language ?? '',
    tax_id: contact?.tax_id ?? '',
    tax_treatment: contact?.tax_treatment ?? '',
    place_of_supply: contact?.place_of_supply ?? '',
    opening_balance: contact?.opening_balance ? numberText(contact.opening_balance) : '',
    currency: contact?.currency ?? formats.currency,
    payment_terms: numberText(contact?.payment_terms ?? (kind === 'customer' ? terms : 30)),
    credit_limit: numberText(contact?.credit_limit),
    credit_limit_enforced: contact?.credit_limit_enforced ?? false,
    credit_hold: contact?.credit_hold ?? false,
    credit_hold_reason: contact?.credit_hold_reason ?? '',
    parent_contact_id: contact?.parent_contact_id ?? '',
    billing_rollup_to_parent: contact?.billing_rollup_to_parent ?? false,
    enable_portal: contact?.enable_portal ?? false,
    remarks: contact?.remarks ?? '',
  }))
  const [billing, setBilling] = useState(() => readAddress(contact?.billing_address))
  const [shipping, setShipping] = useState(() => readAddress(contact?.shipping_address))
  const [hasShipping, setHasShipping] = useState(() =>
    Object.values(readAddress(contact?.shipping_address)).some(Boolean),
  )
  const set = (changes: Partial<typeof values>) => setValues((now) => ({ ...now, ...changes }))
  const text = (
    key:
      | 'name'
      | 'display_name_secondary'
      | 'company_name'
      | 'salutation'
      | 'first_name'
      | 'last_name'
      | 'email'
      | 'work_phone'
      | 'mobile_phone'
      | 'tax_id'
      | 'place_of_supply',
  ) => (
    <Input value={values[key]} autoComplete="off" onValueChange={(next) => set({ [key]: next })} />
  )
  const parents = rows.filter(
    ({ id, is_active, parent_contact_id }) =>
      is_active && id !== contact?.id && parent_contact_id === null,
  )

  const save = async () => {
    const phone = filled(values.mobile_phone) ?? filled(values.work_phone)
    const row = {
      customer_type: values.customer_type,
      contact_type: values.contact_type,
      name: values.name.trim(),
      display_name: values.name.trim(),
      display_name_secondary: filled(values.display_name_secondary),
      company_name: filled(values.company_name),
      salutation: filled(values.salutation),
      first_name: filled(values.first_name),
      last_name: filled(values.last_name),
      email: filled(values.email),
      phone,
      work_phone: filled(values.work_phone),
      mobile_phone: filled(values.mobile_phone),
      customer_language: filled(values.customer_language),
      tax_id: filled(values.tax_id),
      tax_treatment: filled(values.tax_treatment),
      place_of_supply: filled(values.place_of_supply),
      opening_balance: toNumber(values.opening_balance),
      currency: values.currency,
      credit_limit_currency: formats.currency,
      payment_terms: Math.trunc(toNumber(values.payment_terms)),
      credit_limit: typedNumber(values.credit_limit),
      credit_limit_enforced: values.credit_limit_enforced,
      credit_hold: values.credit_hold,
      credit_hold_reason: values.credit_hold ? filled(values.credit_hold_reason) : null,
      parent_contact_id: values.parent_contact_id || null,
      billing_rollup_to_parent:
        Boolean(values.parent_contact_id) && values.billing_rollup_to_parent,
      enable_portal: values.enable_portal,
      remarks: filled(values.remarks),
      notes: filled(values.remarks),
      billing_address: { ...billing },
      shipping_address: hasShipping ? { ...shipping } : null,
    }
    // A record that was merged has the name and the address of the one it went into.
    const others = rows.filter(({ merged_into_id }) => !merged_into_id)
    const issues = validateContact(row, others, contact?.id)
    if (issues.length > 0) {
      return formErrors(issues)
    }
    const opened = contact ?? added.current
    await contacts.save(opened, { company_id: companyId!, ...row, ...(!opened && { id }) })
    // Where the bank details fail, the next try goes on with the same contact.
    added.current = { ...row, id } as unknown as FinanceContact
    if (Object.keys(bank).length > 0) await saveBankDetails(companyId!, id, bank)
  }

  const address = (value: Address, change: (next: Address) => void, title: string) => (
    <fieldset className="col-span-2 grid grid-cols-6 gap-3">
      <legend className="mb-2 font-semibold">{title}</legend>
      {addressKeys.map((key) => (
        <Field
          key={key}
          label={addressLabels[key]}
          className={key === 'street' ? 'col-span-4' : 'col-span-2'}
        >
          <Input
            value={value[key]}
            autoComplete="off"
            onValueChange={(next) => change({ ...value, [key]: next })}
          />
        </Field>
      ))}
    </fieldset>
  )

  return (
    <FormDialog
      title={contact ? `Edit ${contact.name}` : `New ${kind}`}
      submitLabel="Save"
      size="lg"
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Name" name="name" help="As it stands on papers.">
        {text('name')}
      </Field>
      <Field label="Company" optional>
        {text('company_name')}
      </Field>
      <Field label="E-mail" name="email" optional>
        {text('email')}
      </Field>
      <Field label="Name in another script" optional>
        {text('display_name_secondary')}
      </Field>
      <Field label="Mobile phone" name="phone" optional>
        {text('mobile_phone')}
      </Field>
      <Field label="Phone at work" optional>
        {text('work_phone')}
      </Field>
      <div className="col-span-2 grid grid-cols-[9rem_1fr_1fr] gap-4">
        <Field label="Salutation" optional>
          {text('salutation')}
        </Field>
        <Field label="First name" optional>
          {text('first_name')}
        </Field>
        <Field label="Last name" optional>
          {text('last_name')}
        </Field>
      </div>
      {address(billing, setBilling, 'Address')}
      <div className="col-span-2">
        <Checkbox
          label="Goods go to another address"
          checked={hasShipping}
          onCheckedChange={setHasShipping}
        />
      </div>
      {hasShipping && address(shipping, setShipping, 'Delivery address')}
      <Field label="Language of papers">
        <Select
          value={values.customer_language}
          options={[
            { value: '', label: "The company's own" },
            { value: 'en', label: 'English' },
            { value: 'ar', label: 'Arabic' },
          ]}
          onValueChange={(customer_language) => set({ customer_language })}
        />
      </Field>
      <Field label="Tax ID" optional>
        {text('tax_id')}
      </Field>
      <Field label="Tax treatment">
        <Select
          value={values.tax_treatment}
          options={taxTreatments}
          onValueChange={(tax_treatment) => set({ tax_treatment })}
        />
      </Field>
      <Field label="Place of supply" optional>
        {text('place_of_supply')}
      </Field>
      <Field label="Currency" name="currency">
        <CurrencyPicker value={values.currency} onChange={(currency) => set({ currency })} />
      </Field>
      <Field label="Days to pay" name="payment_terms">
        <NumericInput
          value={values.payment_terms}
          step="1"
          onChange={(payment_terms) => set({ payment_terms })}
        />
      </Field>
      <Field label="Listed as">
        <Select
          value={values.contact_type}
          options={[
            { value: 'customer', label: 'Customer' },
            { value: 'vendor', label: 'Vendor' },
            { value: 'both', label: 'Customer and vendor' },
          ]}
          onValueChange={(contact_type) => set({ contact_type })}
        />
      </Field>
      <Field label="Belongs to" optional>
        <Combobox
          value={values.parent_contact_id}
          options={[
            { value: '', text: 'Nobody' },
            ...parents.map(({ id, name }) => ({ value: id, text: name })),
          ]}
          onValueChange={(parent_contact_id) => set({ parent_contact_id })}
        />
      </Field>
      {kind === 'customer' ? (
        <>
          <Field label="Credit limit" name="credit_limit" optional>
            <NumericInput
              value={values.credit_limit}
              currency={formats.currency}
              prefix={formats.currency}
              onChange={(credit_limit) => set({ credit_limit })}
            />
          </Field>
          <div className="flex flex-col gap-2 self-center">
            <Checkbox
              label="Warn when it is reached"
              checked={values.credit_limit_enforced}
              onCheckedChange={(credit_limit_enforced) => set({ credit_limit_enforced })}
            />
            {values.parent_contact_id && (
              <Checkbox
                label="Counts against the parent's credit"
                checked={values.billing_rollup_to_parent}
                onCheckedChange={(billing_rollup_to_parent) => set({ billing_rollup_to_parent })}
              />
            )}
            <Checkbox
              label="On credit hold"
              checked={values.credit_hold}
              onCheckedChange={(credit_hold) => set({ credit_hold })}
            />
            <Checkbox
              label="May use the customer portal"
              checked={values.enable_portal}
              onCheckedChange={(enable_portal) => set({ enable_portal })}
            />
          </div>
          {values.credit_hold && (
            <Field label="Reason for the hold" optional className="col-span-2">
              <Input
                value={values.credit_hold_reason}
                onValueChange={(credit_hold_reason) => set({ credit_hold_reason })}
              />
            </Field>
          )}
        </>
      ) : (
        maySeeBank &&
        bankDetailFields.map(([key, label], i) => (
          <Field
            key={key}
            label={label}
            optional
            help={
              i === 0 && details && mayBuy && !mayPay
                ? 'Only those who may pay change this.'
                : undefined
            }
          >
            <Input
              value={bank[key] ?? details?.[key] ?? ''}
              autoComplete="off"
              disabled={details ? !mayPay : !mayBuy}
              onValueChange={(next) => setBank((now) => ({ ...now, [key]: next }))}
            />
          </Field>
        ))
      )}
      <Field label="Opening balance" optional>
        <NumericInput
          value={values.opening_balance}
          currency={values.currency}
          prefix={values.currency}
          onChange={(opening_balance) => set({ opening_balance })}
        />
      </Field>
      <Field label="Remarks" optional className="col-span-2">
        <Textarea
          value={values.remarks}
          onChange={({ target }) => set({ remarks: target.value })}
        />
      </Field>
    </FormDialog>
  )
}
