/*
 * Offers a workspace's campaigns as checkboxes and keeps the choice as JSON text. The text is
 * parsed into ids for the list, and each change goes back through onChange as a new text, with ''
 * standing for no choice.
 */
import { useQuery } from '@tanstack/react-query'
import { CheckboxList } from '#core/ui/CheckboxList.tsx'
import { campaignsOf } from '../figures/parts/figureQueries.ts'
import { useMarketing } from '../parts/useMarketing.ts'

interface CampaignPickerProps {
  /** Their ids, as JSON. */
  value: string
  onChange: (value: string) => void
}

/** Which campaigns a report is about. */
export function CampaignPicker({ value, onChange }: CampaignPickerProps) {
  const { workspaceId } = useMarketing()
  const { data: rows = [] } = useQuery(campaignsOf(workspaceId))
  const chosen: string[] = value ? JSON.parse(value) : []
  // A campaign that was already chosen stays on offer whatever its state, or its tick could no
  // longer be taken away.
  const options = rows
    .filter(
      (each) =>
        each.sent_at || each.status === 'sending' || each.is_automatic || chosen.includes(each.id),
    )
    .map(({ id, name }) => ({ value: id, label: name }))
  if (options.length === 0) return <p className="text-muted-foreground">Nothing was sent yet.</p>
  return (
    <div className="flex max-h-40 flex-col gap-1.5 overflow-y-auto">
      <CheckboxList
        options={options}
        value={chosen}
        onValueChange={(ids) => onChange(ids.length ? JSON.stringify(ids) : '')}
      />
    </div>
  )
}
