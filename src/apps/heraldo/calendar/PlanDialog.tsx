/*
 * Asks for a campaign and a time, and plans the send in one of two ways. A chosen draft is started
 * with that time, while a send that isn't written yet is stored as a planned send under a typed
 * name. The name field shows just for the second case.
 */
import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { campaigns, startCampaign } from '../records/campaigns.ts'
import { plannedSends } from './plannedSends.ts'

/** Plans a written campaign, which then goes out by itself, or keeps a place for one. */
export function PlanDialog({ workspaceId, onClose }: { workspaceId: string; onClose: () => void }) {
  // Campaigns with another status than draft can't be picked here.
  const drafts = campaigns.useList(workspaceId).rows.filter(({ status }) => status === 'draft')
  const [campaignId, setCampaignId] = useState('')
  const [name, setName] = useState('')
  const [time, setTime] = useState('')
  const save = async () => {
    const at = new Date(time)
    // Written as a negated "greater than" so that an unreadable date is refused too: its time is
    // NaN, and every comparison with NaN is false. The key "time" is the name of the field below.
    if (!(at.getTime() > Date.now())) return { time: 'Choose a time that lies ahead.' }
    // A campaign's own plan also sends it.
    if (campaignId) await startCampaign(campaignId, at)
    else {
      // The input gives a local time without a zone; toISOString turns it into UTC, and the zone's
      // name is kept beside it.
      await plannedSends.add({
        workspace_id: workspaceId,
        campaign_name: name.trim(),
        scheduled_at: at.toISOString(),
        timezone: Intl.DateTimeFormat().resolvedOptions().timeZone,
      })
    }
  }
  return (
    <FormDialog
      title="Plan a send"
      size="sm"
      submitLabel="Plan"
      canSubmit={Boolean((campaignId || name.trim()) && time)}
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Campaign">
        <Select
          value={campaignId}
          onValueChange={setCampaignId}
          options={[
            { value: '', label: 'Not written yet' },
            ...drafts.map((draft) => ({ value: draft.id, label: draft.name })),
          ]}
        />
      </Field>
      {!campaignId && (
        <Field label="Name">
          <Input value={name} onValueChange={setName} />
        </Field>
      )}
      <Field label="Day and time" name="time">
        <Input type="datetime-local" value={time} onValueChange={setTime} />
      </Field>
    </FormDialog>
  )
}
