/*
 * Asks for a name and a workspace, then adds a new campaign there built from selected fields of
 * the given one. Status and sending times are not among the copied fields. Whether the target is
 * the campaign's own workspace decides if its template and readers may come along.
 */
import { useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { addCampaign, type Campaign } from '../records/campaigns.ts'

/** A draft with the same content, here or in another workspace of this person. */
export function CloneDialog({ campaign, onClose }: { campaign: Campaign; onClose: () => void }) {
  const { workspaces } = useWorkspace()
  const [name, setName] = useState('')
  const [target, setTarget] = useState(campaign.workspace_id)
  // Ticked at first. The choice survives a switch to another workspace and back, but has no effect
  // while the box is hidden.
  const [withReaders, setWithReaders] = useState(true)
  const isHere = target === campaign.workspace_id
  const clone = () => {
    const { subject, preheader, type, channel, content, ab_config, tags } = campaign
    // Lists and templates belong to their workspace, and mean nothing in another one.
    const own = isHere
      ? {
          template_id: campaign.template_id,
          ...(withReaders && {
            audience_id: campaign.audience_id,
            segment_id: campaign.segment_id,
            former_target: campaign.former_target,
          }),
        }
      : {}
    // A name of nothing but spaces counts as empty, so "Spring" becomes "Spring (Clone)", just as
    // the placeholder shows.
    return addCampaign(
      {
        workspace_id: target,
        name: name.trim() || `${campaign.name} (Clone)`,
        ...{ subject, preheader, type, channel, content, ab_config, tags },
        ...own,
      },
      'Campaign cloned successfully',
    )
  }
  // The result of the clone is discarded, but it is still awaited, so a failure reaches the
  // dialog. Only workspaces where this person's role reaches editor are offered.
  return (
    <FormDialog
      title={`Clone “${campaign.name}”`}
      submitLabel="Clone"
      size="sm"
      onSubmit={async () => void (await clone())}
      onClose={onClose}
    >
      <Field label="Name" optional>
        <Input value={name} onValueChange={setName} placeholder={`${campaign.name} (Clone)`} />
      </Field>
      <Field label="Workspace">
        <Select
          value={target}
          onValueChange={setTarget}
          options={workspaces
            .filter(({ role }) => reaches(role, 'editor'))
            .map((workspace) => ({ value: workspace.id, label: workspace.name }))}
        />
      </Field>
      {isHere && (
        <Checkbox
          checked={withReaders}
          onCheckedChange={setWithReaders}
          label="For the same readers"
        />
      )}
    </FormDialog>
  )
}
