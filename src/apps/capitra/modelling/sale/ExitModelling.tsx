/*
 * Shows a card for each exit case and, below them, a table of what the holders get in each.
 * WithSoldRound hands down the company as sold after the round, and the query gives the kept
 * cases. Cards and table both take the cases through byPrice, so they stand in the same order.
 */
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useEntryEditor } from '../../parts/useEntryEditor.tsx'
import { ExitProceeds } from './ExitProceeds.tsx'
import { ExitScenarioCard } from './ExitScenarioCard.tsx'
import { byPrice, exitCases } from './exitCases.ts'
import { WithSoldRound } from './WithSoldRound.tsx'

/** What a sale at several prices would bring after the round. */
export default function ExitModelling() {
  // The dialog is rendered outside WithSoldRound, so it stays mounted while that shows something
  // else than the cards. A card's position is its place by price: adding a cheaper case shifts the
  // colours of those after it.
  const { query, add, menuOf, emptyState, dialog } = useEntryEditor(exitCases)
  return (
    <>
      <WithSoldRound>
        {(sold) => (
          <QueryView query={query} empty={emptyState()}>
            {(all) => (
              <>
                <Section
                  title="Returns on this round"
                  actions={add.available && <CommandButton command={add} variant="default" />}
                >
                  <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,15rem),1fr))] gap-3">
                    {byPrice(all).map((one, i) => (
                      <ExitScenarioCard
                        key={one.id}
                        scenario={one}
                        position={i}
                        sold={sold}
                        menu={menuOf(one)}
                      />
                    ))}
                  </ul>
                </Section>
                <ExitProceeds cases={byPrice(all)} payAt={sold.payAt} />
              </>
            )}
          </QueryView>
        )}
      </WithSoldRound>
      {dialog}
    </>
  )
}
