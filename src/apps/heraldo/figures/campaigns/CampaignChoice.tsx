import { Combobox } from '#core/ui/Combobox.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import type { CampaignResult } from './campaignRules.ts'

interface CampaignChoiceProps {
  results: readonly CampaignResult[]
  /** In the order in which they were chosen. */
  chosen: readonly string[]
  onChange: (chosen: string[]) => void
}

const most = 4

/** Which campaigns stand side by side; the newest two until somebody chooses others. */
export function CampaignChoice({ results, chosen, onChange }: CampaignChoiceProps) {
  const slots = chosen.length < Math.min(most, results.length) ? [...chosen, ''] : chosen
  return (
    <Toolbar>
      {slots.map((id, place) => (
        <div key={id || 'next'} className="w-56">
          <Combobox
            aria-label={`Campaign ${place + 1}`}
            value={id || null}
            placeholder="Add a campaign…"
            options={[
              ...(id && place > 1 ? [{ value: '', text: 'None' }] : []),
              ...results
                .filter((result) => result.id === id || !chosen.includes(result.id))
                .map((result) => ({ value: result.id, text: result.name })),
            ]}
            onValueChange={(value) => onChange(slots.toSpliced(place, 1, value).filter(Boolean))}
          />
        </div>
      ))}
    </Toolbar>
  )
}
