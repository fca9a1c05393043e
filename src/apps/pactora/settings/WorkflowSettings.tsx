/*
 * Lists three places where a contract's course is set, each with a button that opens it through
 * the frame. Nothing is stored here; the approval chains are read just to describe how many are
 * active.
 */
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { usePactora } from '../parts/usePactora.ts'
import { approvalChains } from '../records/approvers.ts'
import { SettingRow } from './controls.tsx'

/** What happens on a contract's way is set where it happens; this leads there. */
export default function WorkflowSettings() {
  const { open } = useFrame()
  const { rows } = approvalChains.useList(usePactora().workspaceId)
  // Chains that are switched off do not count: of three chains with one active, the text says 1
  // active. At zero it explains what happens without a chain instead.
  const active = rows.filter(({ is_active }) => is_active).length
  // Each place is both the row's key and the name handed to open, so it has to match a place the
  // frame knows.
  const places = [
    {
      place: 'approvals',
      label: 'Approval chains',
      description:
        active === 0
          ? 'No chain is active: whoever draws up a contract chooses who approves it.'
          : `${active} active: the strictest one that fits a contract asks step by step.`,
    },
    {
      place: 'automations',
      label: 'Rules',
      description: 'What shall happen by itself: when, if and then.',
    },
    {
      place: 'templates',
      label: 'Templates',
      description: 'The texts that contracts begin with.',
    },
  ]
  return (
    <SettingList title="Workflow">
      {places.map(({ place, label, description }) => (
        <SettingRow key={place} label={label} description={description}>
          <Button variant="outline" size="sm" onClick={() => open(place)}>
            Open
          </Button>
        </SettingRow>
      ))}
    </SettingList>
  )
}
