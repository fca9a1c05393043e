/*
 * Offers one combobox for each chosen campaign and hands the whole new list to its parent, which
 * owns the choice.
 */
import { Combobox } from '#core/ui/Combobox.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { dayOf } from '#lib/day.ts'
import { dayName } from '../parts/pieces.tsx'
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
  // One empty slot follows while there is room: with three results and two chosen there are three
  // slots, with all three chosen no more. A pick replaces its own slot, and the filter then drops
  // empty values, so "None" removes a campaign and the later ones move up. "None" is offered from
  // the third slot on.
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
                .map(({ id: value, name: text, sent_at }) => ({
                  value,
                  text,
                  // Many are called the same.
                  detail: sent_at && dayName(dayOf(new Date(sent_at))),
                })),
            ]}
            onValueChange={(value) => onChange(slots.toSpliced(place, 1, value).filter(Boolean))}
          />
        </div>
      ))}
    </Toolbar>
  )
}
