import { Field } from '#core/ui/Field.tsx'
import type { FormErrors } from '#core/ui/Form.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { antiDilutionType } from '#lib/equity/antiDilution.ts'
import { readShareClassTerms, type ShareClassTermsForm } from '#lib/equity/shareClasses.ts'
import { numberText, toNumber } from '#lib/number.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { MoneyInput } from '../parts/MoneyInput.tsx'
import { TermField } from '../parts/TermField.tsx'
import { useFields } from '../parts/useFields.ts'
import { type ShareClass, shareClassRecords } from '../records/shareClasses.ts'
import {
  type ClassType,
  classTypeOptions,
  participationOptions,
  protectionOptions,
} from './classWords.ts'

interface ShareClassForm extends ShareClassTermsForm {
  name: string
  class_type: ClassType
}

const formOf = (shareClass?: ShareClass): ShareClassForm => ({
  name: shareClass?.name ?? '',
  class_type: (shareClass?.class_type ?? 'common') as ClassType,
  anti_dilution: antiDilutionType(shareClass?.anti_dilution),
  original_issue_price: numberText(
    shareClass?.original_issue_price ?? (shareClass?.price_per_share || null),
  ),
  conversion_price: numberText(shareClass?.conversion_price),
  authorized_shares: numberText(shareClass?.authorized_shares),
  liquidation_preference: numberText(shareClass?.liquidation_preference),
  participation_type: (shareClass?.participation_type ??
    'non_participating') as ShareClassForm['participation_type'],
  participation_cap: numberText(shareClass?.participation_cap),
  seniority: numberText(shareClass?.seniority),
  votes_per_share: numberText(shareClass?.votes_per_share),
})

interface ShareClassDialogProps {
  /** None adds a class. */
  shareClass?: ShareClass
  onClose: () => void
}

/** The economic terms of a share class, as its founding documents state them. */
export function ShareClassDialog({ shareClass, onClose }: ShareClassDialogProps) {
  const { companyId, format } = useEquity()
  const [form, set] = useFields(() => formOf(shareClass))
  const isCapped = form.participation_type === 'capped'
  const issued = shareClass?.issued_shares ?? 0

  const save = async (): Promise<FormErrors> => {
    const values = {
      name: form.name.trim(),
      class_type: form.class_type,
      ...readShareClassTerms(form, { authorized_shares: shareClass?.authorized_shares }),
    }
    if (!values.name) return { name: 'Every class has a name.' }
    if (values.authorized_shares < issued) {
      return { authorized_shares: `${format.formatNumber(issued)} shares are issued already.` }
    }
    if (values.class_type === 'preferred' && !(toNumber(values.original_issue_price) > 0)) {
      return { original_issue_price: 'In a sale, this is what each share gets back first.' }
    }
    if (
      values.participation_cap !== null &&
      values.participation_cap < values.liquidation_preference
    ) {
      return { participation_cap: 'The cap can’t be below the preference.' }
    }
    await shareClassRecords.save(shareClass, { company_id: companyId, ...values })
    return {}
  }

  return (
    <FormDialog
      title={shareClass ? `Terms of ${shareClass.name}` : 'Add share class'}
      submitLabel={shareClass && 'Save terms'}
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Name" name="name">
        <Input required value={form.name} onValueChange={(name) => set({ name })} />
      </Field>
      <Field label="Type" name="class_type">
        <Select
          options={classTypeOptions}
          value={form.class_type}
          onValueChange={(class_type) => set({ class_type })}
        />
      </Field>
      <TermField term="authorized_shares" label="Authorized shares" name="authorized_shares">
        <NumericInput
          value={form.authorized_shares}
          onChange={(authorized_shares) => set({ authorized_shares })}
        />
      </TermField>
      {form.class_type !== 'option_pool' && (
        <TermField term="voting_rights" label="Votes per share" name="votes_per_share">
          <NumericInput
            placeholder="1"
            value={form.votes_per_share}
            onChange={(votes_per_share) => set({ votes_per_share })}
          />
        </TermField>
      )}
      {form.class_type === 'preferred' && (
        <>
          <TermField
            term="original_issue_price"
            label="Original issue price"
            name="original_issue_price"
          >
            <MoneyInput
              perShare
              value={form.original_issue_price}
              onChange={(original_issue_price) => set({ original_issue_price })}
            />
          </TermField>
          <TermField term="conversion_price" label="Conversion price" name="conversion_price">
            <MoneyInput
              perShare
              placeholder={form.original_issue_price}
              value={form.conversion_price}
              onChange={(conversion_price) => set({ conversion_price })}
            />
          </TermField>
          <TermField
            term="liquidation_preference"
            label="Liquidation preference"
            name="liquidation_preference"
          >
            <NumericInput
              step="any"
              suffix="×"
              placeholder="1"
              value={form.liquidation_preference}
              onChange={(liquidation_preference) => set({ liquidation_preference })}
            />
          </TermField>
          <TermField
            term="seniority"
            label="Seniority"
            name="seniority"
            help="The highest number is paid first."
          >
            <NumericInput
              placeholder="0"
              value={form.seniority}
              onChange={(seniority) => set({ seniority })}
            />
          </TermField>
          <TermField term="participation" label="Participation" name="participation_type">
            <Select
              options={participationOptions}
              value={form.participation_type}
              onValueChange={(participation_type) => set({ participation_type })}
            />
          </TermField>
          <TermField
            term="participation_cap"
            label="Participation cap"
            name="participation_cap"
            disabled={!isCapped}
          >
            <NumericInput
              step="any"
              suffix="×"
              disabled={!isCapped}
              value={isCapped ? form.participation_cap : ''}
              onChange={(participation_cap) => set({ participation_cap })}
            />
          </TermField>
          <TermField
            term="anti_dilution"
            label="Anti-dilution protection"
            name="anti_dilution"
            className="col-span-2"
          >
            <Select
              options={protectionOptions}
              value={form.anti_dilution}
              onValueChange={(anti_dilution) => set({ anti_dilution })}
            />
          </TermField>
        </>
      )}
    </FormDialog>
  )
}
