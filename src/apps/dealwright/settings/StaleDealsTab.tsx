/*
 * Lets the user set after how many days an open deal counts as stale, with a live preview. The
 * typed text is the only local state: the day count, its validity and the number of affected deals
 * are derived from it on each render, so the preview follows the typing while the stored setting
 * changes on submit.
 */
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { counted } from '#core/ui/notation.ts'
import { daysFrom } from '#lib/deals/deal.ts'
import { useCrm } from '../records/crm.ts'
import { saveSetting } from '../records/settings.ts'
import { SettingsSection } from './SettingsSection.tsx'

export default function StaleDealsTab() {
  const { settings, workspaceId = '', pipelineDeals } = useCrm()
  const [typed, setTyped] = useState(String(settings.dealRotDays))
  // Fractions are cut, so "30.9" gives 30. Text that is not a number gives NaN, which fails both
  // range checks below.
  const days = Math.floor(Number(typed))
  const isValid = typed !== '' && days >= 1 && days <= 3650
  const now = Date.now()
  // The comparison is strict: with 30 typed, a deal aged exactly 30 days is not counted.
  const stale = pipelineDeals.filter(
    ({ outcome, createdAt }) => outcome === 'open' && daysFrom(createdAt, now) > days,
  ).length
  return (
    <SettingsSection
      title="Stale Deals"
      description="An open deal that is older counts as stale, on the board and in the figures"
    >
      <Form
        onSubmit={async () => {
          if (!isValid) return { days: 'Between 1 and 3650 days.' }
          await saveSetting(workspaceId, 'dealRotDays', days)
        }}
      >
        <div className="flex items-end gap-3">
          <Field label="Days" name="days" className="w-32">
            <NumericInput value={typed} onChange={setTyped} />
          </Field>
          <Button type="submit" disabled={days === settings.dealRotDays}>
            Save
          </Button>
        </div>
      </Form>
      {isValid && (
        <p className="text-muted-foreground text-xs">
          {counted(stale, 'open deal')} of this pipeline {stale === 1 ? 'is' : 'are'} older.
        </p>
      )}
    </SettingsSection>
  )
}
