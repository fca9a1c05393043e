import { SecondOfferContext } from '#core/ui/EmptyState.tsx'
import { Section } from '#core/ui/Page.tsx'
import { EntryList } from '../../parts/EntryList.tsx'
import { EntityTree } from './EntityTree.tsx'
import { legalItems } from './legal.ts'

/** Who holds whom in the group, and what lawyers still have to settle. */
export default function LegalView() {
  return (
    <>
      <SecondOfferContext value>
        <EntityTree />
      </SecondOfferContext>
      <Section title="Legal items">
        <EntryList register={legalItems} />
      </Section>
    </>
  )
}
