/*
 * Brings the offers of the active round together and decides which of them are compared. The offer
 * cards show them all; the clause table, the sale table and the rating cards get just the picked
 * ones. Pressing a card changes the ids left out, from which the picked offers and the best one
 * are worked out again on each render. Adding and editing share one dialog, driven by the edited
 * state.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { entryCommands } from '#core/registers/entryCommands.ts'
import { RegisterDialog } from '#core/registers/RegisterDialog.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useFundraiseState } from '../../records/fundraise.ts'
import { bestOffer } from './bestOffer.ts'
import { ClauseComparison } from './ClauseComparison.tsx'
import { OfferCard } from './OfferCard.tsx'
import { type OfferTerms, offers } from './offers.ts'
import { RatingSpread } from './RatingSpread.tsx'
import { SaleByOffer } from './SaleByOffer.tsx'
import { useOffers } from './useOffers.ts'

/** Term sheets side by side: their clauses, and what a sale would pay under each. */
export default function TermSheetCompare() {
  const { activeRound, canEdit } = useFundraiseState()
  // The query steers what QueryView shows, such as the empty state, while the cards are drawn from
  // useOffers.
  const { query } = offers.records.useList(activeRound.id)
  const all = useOffers()
  // Every offer counts until somebody leaves it out.
  const [left, setLeft] = useState<readonly string[]>([])
  // Three cases: undefined for no dialog, 'new' for a blank form, or the offer to change.
  const [edited, setEdited] = useState<OfferTerms | 'new'>()
  // Storing what is left out means a newly added offer is compared at once. With offers A, B and C
  // and B left out, A and C are picked, in their old order. The filter keeps the same objects,
  // which the includes check on the cards depends on.
  const picked = all.filter(({ id }) => !left.includes(id))
  // Chosen among the picked offers, so leaving out the best one can pass its badge to another.
  const best = bestOffer(picked)
  // One command serves the empty state, the section's button and the registration below, so its
  // label and condition stay the same in all three.
  const add: Command = {
    id: 'offer.add',
    label: 'Add term sheet',
    icon: Plus,
    available: canEdit,
    run: () => setEdited('new'),
  }
  useCommands([add])
  // The clause table is drawn even with nothing picked and then lists the usual clauses without
  // offer columns; the other two views need at least one offer. The dialog stands outside
  // QueryView so that it can also open from the empty state.
  return (
    <>
      <QueryView
        query={query}
        empty={
          <EmptyState
            icon={offers.icon as typeof Plus}
            title="No term sheets yet"
            description={offers.hint}
            command={canEdit && add}
            className="m-auto"
          />
        }
      >
        {() => (
          <>
            <Section
              title="Offers"
              description="Press one to leave it out of the comparison."
              actions={canEdit && <CommandButton command={add} variant="default" />}
            >
              <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,17rem),1fr))] gap-3">
                {all.map((offer) => (
                  <OfferCard
                    key={offer.id}
                    offer={offer}
                    isPicked={picked.includes(offer)}
                    isBest={offer.id === best}
                    commands={canEdit ? entryCommands(offers, offer as never, setEdited) : []}
                    onToggle={() =>
                      setLeft(
                        left.includes(offer.id)
                          ? left.filter((id) => id !== offer.id)
                          : [...left, offer.id],
                      )
                    }
                  />
                ))}
              </ul>
            </Section>
            <ClauseComparison offers={picked} />
            {picked.length > 0 && (
              <>
                <SaleByOffer offers={picked} />
                <RatingSpread offers={picked} />
              </>
            )}
          </>
        )}
      </QueryView>
      {edited && (
        <RegisterDialog
          register={offers}
          scopeId={activeRound.id}
          entry={edited === 'new' ? undefined : (edited as never)}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}
