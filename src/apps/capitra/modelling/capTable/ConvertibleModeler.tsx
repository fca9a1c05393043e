/*
 * Shows how a company's outstanding SAFEs and notes turn into shares, or an empty state when there
 * are none. WithEquity picks the cap table and hands it over as equity.
 */
import { FileClock } from 'lucide-react'
import { useNavigate } from 'react-router'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useFundraiseState } from '../../records/fundraise.ts'
import { WithEquity } from '../equity/WithEquity.tsx'
import { ConvertedNotes } from './ConvertedNotes.tsx'
import { notesOf } from './noteConversions.ts'

/** How SAFEs and notes turn into shares at the round. */
export default function ConvertibleModeler() {
  const { isSample } = useFundraiseState()
  const navigate = useNavigate()
  return (
    <WithEquity>
      {(equity) => {
        const notes = notesOf(equity)
        // Keyed by company, so React builds ConvertedNotes afresh when another company is picked
        // and no state inside it carries over.
        if (notes.length > 0)
          return <ConvertedNotes key={equity.id} equity={equity} notes={notes} />
        return (
          <EmptyState
            icon={FileClock}
            title="No SAFEs or notes are outstanding"
            description="Those that you record with your cap table convert here at any valuation."
            actionLabel={isSample ? undefined : 'Open Sharewick'}
            onAction={() => navigate('/sharewick')}
            className="m-auto"
          />
        )
      }}
    </WithEquity>
  )
}
