/*
 * Shows a button and a small form that add a campaign by name and then open it. Mounting the
 * component also registers the app's "g" keys and a command that does the same as the button.
 * Button and command merely set isOpen; the form then does the adding through create, and its
 * submit button stays off while the name is blank.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { useGoKeys } from '#core/frame/useGoKeys.ts'
import { Button } from '#core/ui/Button.tsx'
import { useCommands } from '#core/ui/commands.ts'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { useMarketing } from '../parts/useMarketing.ts'
import { campaigns } from '../records/campaigns.ts'

/** After "g". */
const goKeys = {
  d: 'dashboard',
  c: 'campaigns',
  p: 'calendar',
  a: 'audiences',
  h: 'list-health',
  t: 'templates',
  l: 'content-library',
  f: 'assets',
  s: 'settings',
}

/** Begins a campaign from wherever in the app someone is. */
export function NewCampaignButton() {
  const { workspaceId, canEdit } = useMarketing()
  const { open } = useFrame()
  useGoKeys(goKeys, open)
  const [isOpen, setOpen] = useState(false)
  const [name, setName] = useState('')
  const available = canEdit && Boolean(workspaceId)
  useCommands([
    { id: 'campaign.add', label: 'New Campaign', icon: Plus, available, run: () => setOpen(true) },
  ])
  // Stands after the hooks above because React needs the same hooks to run on each render. The
  // keys are therefore registered even where no button shows.
  if (!available) return null

  const create = async () => {
    // The fallback for workspaceId is there for the type alone, since a button or form only
    // renders once a workspace is known. If adding throws, the name stays typed and nothing is
    // opened.
    const campaign = await campaigns.add({ workspace_id: workspaceId ?? '', name: name.trim() })
    setName('')
    open(`campaign/${campaign.id}`)
  }
  return (
    <>
      <Button size="sm" onClick={() => setOpen(true)}>
        <Plus aria-hidden />
        <span className="max-sm:sr-only">New Campaign</span>
      </Button>
      {isOpen && (
        <FormDialog
          title="New campaign"
          submitLabel="Create"
          size="sm"
          canSubmit={name.trim() !== ''}
          onSubmit={create}
          onClose={() => setOpen(false)}
        >
          <Field label="Name" help="Only your team sees it.">
            <Input value={name} onValueChange={setName} placeholder="Spring newsletter" />
          </Field>
        </FormDialog>
      )}
    </>
  )
}
