/*
 * Stacks the list of competitors, the feature matrix and the positioning cards on one screen, with
 * SecondOfferContext switched on for the latter two but not for the list.
 */
import { SecondOfferContext } from '#core/ui/EmptyState.tsx'
import { EntryList } from '../../parts/EntryList.tsx'
import { competitors } from './competitors.ts'
import { FeatureMatrix } from './FeatureMatrix.tsx'
import { Positioning } from './Positioning.tsx'

/** Who else tries, and what sets the company apart. */
export default function CompetitiveLandscape() {
  return (
    <>
      <EntryList register={competitors} isPart />
      <SecondOfferContext value>
        <FeatureMatrix />
        <Positioning />
      </SecondOfferContext>
    </>
  )
}
