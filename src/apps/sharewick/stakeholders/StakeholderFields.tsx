import { Building2, User } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useFilledIn } from '#core/ai/useFilledIn.ts'
import { Collapsible } from '#core/ui/Collapsible.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { OptionCardPicker } from '#core/ui/OptionCardPicker.tsx'
import { Select } from '#core/ui/Select.tsx'
import { TabPanel, Tabs } from '#core/ui/Tabs.tsx'
import { toast } from '#core/ui/toast.tsx'
import type { ExtractionResult } from '../intake/extraction/extractionResult.ts'
import { QuickFillFromDocument } from '../intake/extraction/QuickFillFromDocument.tsx'
import { MoneyInput } from '../parts/MoneyInput.tsx'
import type { ShareClass } from '../records/shareClasses.ts'
import { holderTypeOptions, shareClassOptions } from './holderOptions.ts'
import { ProfileDetails } from './ProfileDetails.tsx'
import { RoleChips } from './RoleChips.tsx'
import type { Filled, StakeholderForm } from './stakeholderForm.ts'

const kinds = [
  { value: 'individual', label: 'Person', icon: User },
  { value: 'entity', label: 'Organisation', icon: Building2 },
] as const

export type StakeholderPage = 'profile' | 'holding'

interface StakeholderFieldsProps {
  form: StakeholderForm
  set: (change: Partial<StakeholderForm>) => void
  page: StakeholderPage
  onPageChange: (page: StakeholderPage) => void
  shareClasses: readonly ShareClass[]
  /** The class that the holder has already. */
  ownClass?: string
  sharesHelp?: ReactNode
  nameField: ReactNode
  /** Works out what a document adds, and says how that went. */
  fill: (form: StakeholderForm, result: ExtractionResult) => Filled
  tellFilled: (count: number, result: ExtractionResult) => void
}

/** Who a holder is, and what they hold: two pages of one form. */
export function StakeholderFields({
  form,
  set,
  page,
  onPageChange,
  shareClasses,
  ownClass,
  sharesHelp,
  nameField,
  fill,
  tellFilled,
}: StakeholderFieldsProps) {
  const [showsDetails, setShowsDetails] = useState(false)
  const filledIn = useFilledIn(form, set)

  const takeOver = (result: ExtractionResult) => {
    filledIn.fill(
      (open) => {
        const { patch, count, hasDetails } = fill(open, result)
        if (hasDetails) setShowsDetails(true)
        tellFilled(count, result)
        return patch
      },
      { about: result.shareholder?.name },
    )
  }

  return (
    <Tabs
      label="Stakeholder"
      tabs={[
        { value: 'profile', label: 'Who they are' },
        { value: 'holding', label: 'What they hold' },
      ]}
      value={page}
      onValueChange={onPageChange}
      className="col-span-2 min-h-96"
    >
      <TabPanel value="profile" tabIndex={-1}>
        <div className="grid grid-cols-2 items-start gap-4">
          <QuickFillFromDocument
            className="col-span-2"
            hint="An identity document, a share certificate or a grant letter fills what is still empty."
            onResult={takeOver}
          />
          {nameField}
          <Field label="E-mail" name="email" optional help="Lets the holder see their own shares.">
            <Input type="email" value={form.email} onValueChange={(email) => set({ email })} />
          </Field>
          <div className="col-span-2">
            <OptionCardPicker
              aria-label="Kind"
              compact
              options={kinds}
              value={form.kind}
              onChange={(kind) => set({ kind })}
            />
          </div>
          <Field label="Type" name="type">
            <Select
              options={holderTypeOptions}
              value={form.type}
              onValueChange={(type) => set({ type, typeIsChosen: true })}
            />
          </Field>
          <div className="col-span-2">
            <RoleChips
              primaryType={form.type}
              value={form.roles}
              onChange={(roles) => set({ roles })}
            />
          </div>
          <Collapsible
            title="Legal name, papers and taxes"
            open={showsDetails}
            onOpenChange={setShowsDetails}
            className="col-span-2"
          >
            <p className="mb-3 text-muted-foreground text-xs">
              Only people who may change the company's records see identity papers, taxes and birth.
            </p>
            <ProfileDetails
              kind={form.kind}
              form={form.profile}
              onChange={(patch) => set({ profile: { ...form.profile, ...patch } })}
            />
          </Collapsible>
          <Field label="Notes" name="notes" optional className="col-span-2">
            <Textarea value={form.notes} onChange={(event) => set({ notes: event.target.value })} />
          </Field>
        </div>
      </TabPanel>
      <TabPanel value="holding" tabIndex={-1}>
        <div className="grid grid-cols-2 items-start gap-4">
          <Field label="Shares" name="shares" help={sharesHelp}>
            <NumericInput value={form.shares} onChange={(shares) => set({ shares })} />
          </Field>
          <Field label="Share class" name="share_class_id">
            <Select
              options={shareClassOptions(shareClasses, ownClass)}
              value={form.share_class_id}
              onValueChange={(share_class_id) => set({ share_class_id })}
            />
          </Field>
          <Field label="Invested" name="invested_amount" optional>
            <MoneyInput
              value={form.invested_amount}
              onChange={(invested_amount) => set({ invested_amount })}
            />
          </Field>
          <Field label="Cliff" name="cliff_months" optional>
            <NumericInput
              suffix="months"
              value={form.cliff_months}
              onChange={(cliff_months) => set({ cliff_months })}
            />
          </Field>
          <Field label="Vesting begins" name="vesting_start_date" optional>
            <DatePicker
              value={form.vesting_start_date || null}
              onValueChange={(day) => set({ vesting_start_date: day ?? '' })}
            />
          </Field>
          <Field label="Vesting ends" name="vesting_end_date" optional>
            <DatePicker
              value={form.vesting_end_date || null}
              onValueChange={(day) => set({ vesting_end_date: day ?? '' })}
            />
          </Field>
        </div>
      </TabPanel>
    </Tabs>
  )
}

/** A mistake on the page that is out of view would stand there unseen. */
export function showMistake(
  message: string | undefined,
  show: (page: StakeholderPage) => void,
): void {
  if (!message) return
  show('holding')
  toast.error(message, { id: 'holder-save' })
}
