import { toLocalTime } from '#core/registers/formValues.ts'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { readObject, readText } from '#lib/read.ts'
import type { ChannelCampaign } from './channelCampaigns.ts'

/** When a campaign is meant to go out, or nothing. */
export const plannedFor = (campaign: ChannelCampaign | undefined) =>
  readText(readObject(campaign?.schedule).scheduled_at, '')

export const plannedTime = (campaign: ChannelCampaign | undefined) =>
  plannedFor(campaign) && toLocalTime(plannedFor(campaign))

interface PlannedForProps {
  /** As the clock on the wall shows it. */
  value: string
  onChange: (value: string) => void
}

export const PlannedFor = ({ value, onChange }: PlannedForProps) => (
  <Field label="Planned for">
    <Input type="datetime-local" value={value} onValueChange={onChange} />
  </Field>
)
