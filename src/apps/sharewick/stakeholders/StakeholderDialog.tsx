import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import { composeStakeholderNotes, parseProfileBlock } from '#lib/notes/stakeholderProfile.ts'
import { numberText } from '#lib/number.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { MoneyInput } from '../parts/MoneyInput.tsx'
import { useFields } from '../parts/useFields.ts'
import { useShareClasses } from '../records/shareClasses.ts'
import { type Shareholder, shareholderRecords } from '../records/shareholders.ts'
import { holderTypeOptions, roleOptions, shareClassOptions } from './holderOptions.ts'

const kinds = [
  { value: 'individual', label: 'Person' },
  { value: 'entity', label: 'Organisation' },
] as const

function formOf(holder?: Shareholder) {
  const { freeNotes, profile } = parseProfileBlock(holder?.notes)
  return {
    name: holder?.name ?? '',
    email: holder?.email ?? '',
    type: holder?.type ?? 'founder',
    shares: holder ? String(holder.shares) : '',
    share_class_id: holder?.share_class_id ?? '',
    invested_amount: numberText(holder?.invested_amount),
    kind:
      profile?.kind ?? (holder?.type === 'entity' ? ('entity' as const) : ('individual' as const)),
    roles: profile?.roles ?? [],
    notes: freeNotes,
    // Identity fields that this form doesn't show stay as they are.
    profile,
  }
}

/** Adds a holder, or changes the one given. */
export function StakeholderDialog({
  holder,
  onClose,
}: {
  holder?: Shareholder
  onClose: () => void
}) {
  const { companyId } = useEquity()
  const { shareClasses } = useShareClasses(companyId)
  const [form, set] = useFields(() => formOf(holder))

  const save = async () => {
    if (!form.name.trim()) return { name: 'Enter a name.' }
    const shares = Number(form.shares || 0)
    if (!Number.isSafeInteger(shares) || shares < 0)
      return { shares: 'Enter a whole number of shares.' }
    const { kind, roles, profile } = form
    const hasProfile = profile || kind === 'entity' || roles.length > 0
    const values = {
      name: form.name.trim(),
      email: form.email.trim() || null,
      type: form.type,
      shares,
      share_class_id: form.share_class_id || null,
      invested_amount: form.invested_amount ? Number(form.invested_amount) : null,
      notes: composeStakeholderNotes(
        form.notes,
        hasProfile ? { ...profile, v: 1, kind, roles } : null,
      ),
    }
    await shareholderRecords.save(holder, { company_id: companyId, ...values })
  }

  return (
    <FormDialog
      title={holder ? 'Edit stakeholder' : 'Add stakeholder'}
      submitLabel={holder ? 'Save' : 'Add stakeholder'}
      onSubmit={save}
      onClose={onClose}
    >
      <div className="col-span-2">
        <SegmentedControl
          label="Kind"
          options={[...kinds]}
          value={form.kind}
          onValueChange={(kind) => set({ kind })}
        />
      </div>
      <Field label="Name" name="name">
        <Input required value={form.name} onValueChange={(name) => set({ name })} />
      </Field>
      <Field label="E-mail" name="email" optional help="Lets the holder see their own shares.">
        <Input type="email" value={form.email} onValueChange={(email) => set({ email })} />
      </Field>
      <Field label="Type" name="type">
        <Select
          options={holderTypeOptions}
          value={form.type}
          onValueChange={(type) => set({ type })}
        />
      </Field>
      <Field label="Share class" name="share_class_id">
        <Select
          options={shareClassOptions(shareClasses, form.share_class_id)}
          value={form.share_class_id}
          onValueChange={(share_class_id) => set({ share_class_id })}
        />
      </Field>
      <Field
        label="Shares"
        name="shares"
        help={holder && 'Record a sale or buy-back in the ledger instead.'}
      >
        <NumericInput value={form.shares} onChange={(shares) => set({ shares })} />
      </Field>
      <Field label="Invested" name="invested_amount" optional>
        <MoneyInput
          value={form.invested_amount}
          onChange={(invested_amount) => set({ invested_amount })}
        />
      </Field>
      <fieldset className="col-span-2">
        <legend className="mb-1.5 font-medium">Also is</legend>
        <div className="grid grid-cols-3 gap-x-4 gap-y-1.5">
          {roleOptions.map(({ value, label }) => (
            <Checkbox
              key={value}
              label={label}
              checked={form.roles.includes(value)}
              onCheckedChange={(checked) =>
                set({
                  roles: checked
                    ? [...form.roles, value]
                    : form.roles.filter((role) => role !== value),
                })
              }
            />
          ))}
        </div>
      </fieldset>
      <Field label="Notes" name="notes" optional className="col-span-2">
        <Textarea value={form.notes} onChange={(event) => set({ notes: event.target.value })} />
      </Field>
    </FormDialog>
  )
}
