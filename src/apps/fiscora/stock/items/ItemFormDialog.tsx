import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import type { FormErrors } from '#core/ui/Form.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { numberText, tidy, toNumber, typedNumber } from '#lib/number.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { financeToast } from '../../kit/financeToast.ts'
import { AccountPicker } from '../../ledger/accounts/AccountPicker.tsx'
import { ContactPicker } from '../../trade/ContactPicker.tsx'
import { items, taxRates } from '../../trade/choices.ts'
import { useDefaultAccounts } from '../kit/useDefaultAccounts.ts'
import {
  type ItemType,
  type ItemValues,
  itemTypes,
  normalizeItem,
  validateItem,
} from './itemRules.ts'
import type { FinanceItem } from './useItems.ts'

interface ItemFormValues {
  name: string
  sku: string
  item_type: ItemType
  usage_unit: string
  description: string
  purchase_description: string
  unit_price: string
  cost_price: string
  reorder_point: string
  costing_method: string
  income_account_id: string | null
  expense_account_id: string | null
  inventory_account_id: string | null
  cogs_account_id: string | null
  tax_rate_id: string | null
  purchase_tax_rate_id: string | null
  preferred_vendor_id: string | null
}

/** What the rules judge of a form. */
export const itemValuesFromForm = (form: ItemFormValues): ItemValues => ({
  name: form.name,
  sku: form.sku,
  item_type: form.item_type,
  track_inventory: form.item_type === 'product',
  costing_method: form.costing_method,
  unit_price: toNumber(form.unit_price),
  cost_price: toNumber(form.cost_price),
  income_account_id: form.income_account_id || null,
  expense_account_id: form.expense_account_id || null,
  inventory_account_id: form.inventory_account_id || null,
  cogs_account_id: form.cogs_account_id || null,
  preferred_vendor_id: form.preferred_vendor_id || null,
  reorder_point: typedNumber(form.reorder_point),
})

const noTax = 'none'

interface ItemFormDialogProps {
  /** The item to change; a new one without it. */
  item?: FinanceItem
  onClose: () => void
}

export function ItemFormDialog({ item, onClose }: ItemFormDialogProps) {
  const { companyId } = useCompanyContext()
  const formats = useFinanceFormats()
  const { accounts, defaultAccount } = useDefaultAccounts()
  const rates = taxRates.useList(companyId).rows.filter(({ is_active }) => is_active)
  const [form, setForm] = useState<ItemFormValues>(() => ({
    name: item?.name ?? '',
    sku: item?.sku ?? '',
    item_type: (item?.item_type as ItemType | undefined) ?? 'product',
    usage_unit: item?.usage_unit ?? '',
    description: item?.description ?? '',
    purchase_description: item?.purchase_description ?? '',
    unit_price: numberText(item?.unit_price || null),
    cost_price: numberText(item?.cost_price ? tidy(item.cost_price) : null),
    reorder_point: numberText(item?.reorder_point),
    costing_method: item?.costing_method ?? 'moving_average',
    // One that came from another program has none, and is booked to the usual ones.
    income_account_id: item?.income_account_id ?? defaultAccount('sales'),
    expense_account_id: item?.expense_account_id ?? defaultAccount('purchases'),
    inventory_account_id: item?.inventory_account_id ?? defaultAccount('inventory'),
    cogs_account_id: item?.cogs_account_id ?? defaultAccount('cost_of_goods'),
    tax_rate_id: item?.tax_rate_id ?? null,
    purchase_tax_rate_id: item?.purchase_tax_rate_id ?? null,
    preferred_vendor_id: item?.preferred_vendor_id ?? null,
  }))
  const [wasSubmitted, setWasSubmitted] = useState(false)
  const set = (changes: Partial<ItemFormValues>) => setForm((before) => ({ ...before, ...changes }))
  const values = itemValuesFromForm(form)
  const issues = validateItem(values)
  const warnings = issues.filter(({ severity }) => severity === 'warning')
  const isStocked = form.item_type === 'product'
  const isHeld = item?.track_inventory && item.quantity_on_hand !== 0

  const save = async (): Promise<FormErrors | undefined> => {
    setWasSubmitted(true)
    const mistakes: FormErrors = {}
    for (const { field, severity, message } of issues) {
      if (severity === 'error') mistakes[field] ??= message
    }
    if (Object.keys(mistakes).length > 0) return mistakes
    const { tax_rate_id, purchase_tax_rate_id } = form
    await items.save(item, {
      ...normalizeItem(values),
      company_id: companyId!,
      description: form.description || null,
      purchase_description: form.purchase_description || null,
      usage_unit: form.usage_unit.trim() || null,
      tax_rate_id,
      purchase_tax_rate_id,
      // Kept by the movements while there is stock; what was rounded for the form changes nothing.
      ...(isHeld && { cost_price: item.cost_price }),
    })
    financeToast[item ? 'updated' : 'created']('Item')
  }

  const account = (
    field: 'income_account_id' | 'expense_account_id' | 'inventory_account_id' | 'cogs_account_id',
    label: string,
  ) => {
    const issue = wasSubmitted && issues.find((each) => each.field === field)
    return (
      <Field label={label} name={field} error={issue ? issue.message : undefined}>
        <AccountPicker
          aria-label={label}
          accounts={accounts}
          value={form[field]}
          onValueChange={(id) => set({ [field]: id })}
        />
      </Field>
    )
  }
  const tax = (field: 'tax_rate_id' | 'purchase_tax_rate_id', label: string) => (
    <Field label={label}>
      <Select
        options={[
          { value: noTax, label: 'As usual' },
          ...rates.map(({ id, name }) => ({ value: id, label: name })),
        ]}
        value={form[field] ?? noTax}
        onValueChange={(id) => set({ [field]: id === noTax ? null : id })}
      />
    </Field>
  )
  const heading = 'col-span-full -mb-1 border-t pt-4 font-semibold'

  return (
    <FormDialog
      title={item ? 'Edit item' : 'New item'}
      submitLabel={item ? 'Save' : 'Add item'}
      size="lg"
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Name" name="name">
        <Input value={form.name} onValueChange={(name) => set({ name })} />
      </Field>
      <Field label="Type">
        <Select
          options={Object.entries(itemTypes).map(([value, label]) => ({ value, label }))}
          value={form.item_type}
          disabled={isHeld}
          onValueChange={(type) => set({ item_type: type as ItemType })}
        />
      </Field>
      <Field label="SKU" name="sku" optional>
        <Input value={form.sku} onValueChange={(sku) => set({ sku })} />
      </Field>
      <Field label="Unit" optional>
        <Input
          value={form.usage_unit}
          placeholder="pcs, kg, hours"
          onValueChange={(usage_unit) => set({ usage_unit })}
        />
      </Field>

      <h3 className={heading}>Selling</h3>
      <Field label="Sales price" name="unit_price">
        <NumericInput
          value={form.unit_price}
          step="0.01"
          prefix={formats.currency}
          onChange={(unit_price) => set({ unit_price })}
        />
      </Field>
      {tax('tax_rate_id', 'Sales tax')}
      {account('income_account_id', 'Income account')}
      <Field label="Description for customers" optional>
        <Textarea
          value={form.description}
          onChange={({ target }) => set({ description: target.value })}
        />
      </Field>

      <h3 className={heading}>Buying</h3>
      <Field
        label="Cost price"
        name="cost_price"
        help={
          isHeld ? 'The average of what is in stock. Adjust the stock to correct it.' : undefined
        }
      >
        <NumericInput
          value={form.cost_price}
          step="0.0001"
          prefix={formats.currency}
          disabled={isHeld}
          onChange={(cost_price) => set({ cost_price })}
        />
      </Field>
      {tax('purchase_tax_rate_id', 'Purchase tax')}
      {!isStocked && account('expense_account_id', 'Expense account')}
      <Field label="Usual vendor" optional>
        <ContactPicker
          kind="vendor"
          value={form.preferred_vendor_id}
          onValueChange={(vendor) => set({ preferred_vendor_id: vendor?.id ?? null })}
        />
      </Field>
      <Field label="Description for vendors" optional>
        <Textarea
          value={form.purchase_description}
          onChange={({ target }) => set({ purchase_description: target.value })}
        />
      </Field>

      {isStocked && (
        <>
          <h3 className={heading}>Stock</h3>
          {account('inventory_account_id', 'Inventory account')}
          {account('cogs_account_id', 'Cost of goods account')}
          <Field
            label="Reorder point"
            name="reorder_point"
            optional
            help="At this quantity or below, the item counts as low."
          >
            <NumericInput
              value={form.reorder_point}
              step="0.0001"
              onChange={(reorder_point) => set({ reorder_point })}
            />
          </Field>
        </>
      )}
      {warnings.map(({ message }) => (
        <Notice key={message} tone="warning" className="col-span-full">
          {message}
        </Notice>
      ))}
    </FormDialog>
  )
}
