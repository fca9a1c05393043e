/*
 * Lets somebody try terms against the company's own cap table and shows the result at once. Local
 * `terms` become a scenario through `equity.roundsOf`, and `roundOutcome` turns that into the
 * figures, ring and bars. Kept term sets and offers take the same path, so they can be compared
 * with each other and loaded back as the terms on trial. Trying terms changes only local state;
 * keeping them goes through the register's dialog.
 */
import { BookmarkPlus, CornerUpLeft } from 'lucide-react'
import { useMemo, useState } from 'react'
import { entryCommands } from '#core/registers/entryCommands.ts'
import { RegisterDialog } from '#core/registers/RegisterDialog.tsx'
import { Button } from '#core/ui/Button.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Panel } from '#core/ui/Panel.tsx'
import { withoutEmptyDecimals } from '#lib/money.ts'
import { useFundraiseState } from '../../records/fundraise.ts'
import type { RoundEquity } from '../equity/roundEquity.ts'
import { useOffers } from '../termSheets/useOffers.ts'
import { useRoundFacts } from '../useRoundFacts.ts'
import { FounderDilutionBars } from './FounderDilutionBars.tsx'
import { OwnershipChange } from './OwnershipChange.tsx'
import { RoundOwnershipRing } from './RoundOwnershipRing.tsx'
import { RoundTerms } from './RoundTerms.tsx'
import { roundOutcome, runwayText } from './roundOutcome.ts'
import { asRound, type TermSet, termSets } from './termSets.ts'

export function SimulatedRound({ equity }: { equity: RoundEquity }) {
  const { activeRound, canEdit } = useFundraiseState()
  const { facts } = useRoundFacts()
  const write = useNotation()
  // Amounts of the round are only meaningful beside the cap table when both use one currency, and
  // nothing here converts between them.
  const isSameCurrency = equity.currency === activeRound.currency
  // The initializer runs once per mount, so later changes to the round don't overwrite what
  // somebody typed; `RoundSimulator` keys this component by the equity's id to start afresh for
  // another one. In a different currency both amounts start at 0, which leaves them to be entered
  // by hand.
  const [terms, setTerms] = useState<Omit<TermSet, 'id'>>(() => ({
    name: activeRound.name,
    raiseAmount: isSameCurrency ? activeRound.targetAmount : 0,
    preMoneyValuation: (isSameCurrency && activeRound.preMoneyValuation) || 0,
    optionPoolExpansion: 10,
    poolTiming: 'post_money',
  }))
  // Undefined means the dialog is closed, an empty id means a new set drafted from the current
  // terms, and a filled id means a kept set being edited.
  const [edited, setEdited] = useState<TermSet>()
  const { rows: kept } = termSets.records.useList(activeRound.id)
  const offers = useOffers()

  // Without facts `roundOutcome` leaves out runway and revenue multiple but still works out the
  // ownership.
  const known = isSameCurrency ? facts : undefined
  const scenario = useMemo(() => equity.roundsOf([asRound(terms)]), [equity, terms])
  // Undefined unless the round has a price per share above zero. The figures, the holder table and
  // the button to keep terms then disappear, and a hint takes the ring's place.
  const result = roundOutcome(scenario, known)
  // Kept sets come first, then offers reshaped into term sets, with a missing pool counted as 0
  // and the pool made after the money. Offers carry no `row`, which is how the menu below knows to
  // leave out the register's commands for them.
  const compared = useMemo(
    () =>
      [
        ...kept.map((row) => ({ row, set: row as TermSet })),
        ...offers.map(({ id, firm, amount, preMoney, poolPercent }) => ({
          row: undefined,
          set: {
            id,
            name: firm,
            raiseAmount: amount,
            preMoneyValuation: preMoney,
            optionPoolExpansion: poolPercent ?? 0,
            poolTiming: 'post_money',
          },
        })),
      ].flatMap(({ row, set }) => {
        // No facts are passed, since the bars use only the founders' ownership and dilution.
        const outcome = roundOutcome(equity.roundsOf([asRound(set)]))
        // Sets that give no price are left out, so the empty hint can show even though some sets
        // are kept.
        return outcome ? [{ row, set, result: outcome }] : []
      }),
    [kept, offers, equity],
  )
  const money = (amount: number) => withoutEmptyDecimals(write.money(amount, equity.currency))
  const short = (amount: number) => withoutEmptyDecimals(write.shortMoney(amount, equity.currency))

  // In the dialog, a new draft has no entry to load, so a copy of the register is passed whose
  // fields start with the draft's values as strings. An existing set uses the register as it is,
  // with the set as its entry.
  return (
    <>
      {result && (
        <FigureRow>
          <Figure
            label="Post-money valuation"
            value={short(result.postMoneyValuation)}
            exact={money(result.postMoneyValuation)}
            detail={
              result.impliedARRMultiple
                ? `${result.impliedARRMultiple}x yearly revenue`
                : 'Enter the revenue for its multiple'
            }
          />
          <Figure
            label="Price per share"
            value={write.price(result.pricePerShare, equity.currency)}
            detail={`${write.figure(result.newShares)} new shares`}
          />
          <Figure
            label="Founders after"
            value={`${write.figure(result.founderOwnershipPost, 1)}%`}
            detail={`${write.figure(result.dilution, 1)} points less`}
          />
          <Figure
            label="Runway"
            value={runwayText(result.runwayMonths)}
            detail={
              result.runwayMonths === undefined
                ? 'Enter cash and what you spend'
                : 'With the new money'
            }
          />
        </FigureRow>
      )}
      <div className="grid grid-cols-1 items-start gap-4 @3xl/view:grid-cols-5">
        <RoundTerms
          className="@3xl/view:col-span-3"
          currency={equity.currency}
          hasFacts={isSameCurrency}
          terms={terms}
          onChange={(change) => setTerms((before) => ({ ...before, ...change }))}
        />
        <Panel title="Who owns what after it" className="@3xl/view:col-span-2">
          {result ? (
            <RoundOwnershipRing result={result} size={170} />
          ) : (
            <p className="text-muted-foreground">
              Enter the new money and a valuation. A pool that leaves nobody a share can’t be made.
            </p>
          )}
        </Panel>
        <Panel
          title="Terms side by side"
          className="@3xl/view:col-span-5"
          aside={
            canEdit &&
            result && (
              <Button
                variant="outline"
                size="sm"
                onClick={() => setEdited({ ...terms, id: '', name: '' })}
              >
                <BookmarkPlus aria-hidden />
                Keep these terms
              </Button>
            )
          }
        >
          {compared.length === 0 ? (
            <EmptyHint
              icon={BookmarkPlus}
              title="Nothing to compare yet"
              hint="Keep terms that you tried, or enter the term sheets you have."
            />
          ) : (
            <FounderDilutionBars
              before={result?.founderOwnershipPre ?? compared[0]?.result.founderOwnershipPre}
              entries={compared.map(({ row, set, result: outcome }) => ({
                id: set.id,
                name: set.name,
                result: outcome,
                menu: (
                  <CommandMenu
                    label={`Actions for ${set.name}`}
                    commands={[
                      {
                        id: `term-set.try.${set.id}`,
                        label: 'Try these',
                        icon: CornerUpLeft,
                        // Replaces all the terms, the set's id and name included. That is why
                        // keeping terms writes the empty `id` and `name` after the spread: in the
                        // other order, a set that was tried and then changed would open as an edit
                        // of the kept one instead of as a new set.
                        run: () => setTerms(set),
                      },
                      ...(row && canEdit ? entryCommands(termSets, row, setEdited) : []),
                    ]}
                  />
                ),
              }))}
            />
          )}
        </Panel>
      </div>
      {result && <OwnershipChange scenario={scenario} />}
      {edited && (
        <RegisterDialog
          register={
            edited.id
              ? termSets
              : {
                  ...termSets,
                  fields: termSets.fields.map((field) => ({
                    ...field,
                    initial: String(edited[field.key as keyof TermSet] ?? ''),
                  })),
                }
          }
          scopeId={activeRound.id}
          entry={edited.id ? (edited as never) : undefined}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}
