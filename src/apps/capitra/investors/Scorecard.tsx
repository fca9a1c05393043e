/*
 * Ranks the open investors by how well they fit the active round and explains the score of one of
 * them beside the list. The round is first given a sector list if it has none; then each investor
 * is scored against it and sorted, and the list and the explanation both read from that ranking.
 * Local state holds just the number of rows shown and the id of the investor being explained.
 */
import { ClipboardList } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Panel } from '#core/ui/Panel.tsx'
import { investorScore, investorScoreDimensions } from '#lib/fundraising/scoreDimensions.ts'
import { useDesk } from '../frame/desk.ts'
import { InvestorRow } from '../parts/InvestorRow.tsx'
import { ScoreBar, StageBadge } from '../parts/marks.tsx'
import { useFundraiseState } from '../records/fundraise.ts'

/**
 * Both the first number of rows and the step of “Show more”: with 120 investors the list shows 50,
 * then 100, then all, and the button goes.
 */
const atFirst = 50

/** How well each investor suits the round, and why. */
export default function Scorecard() {
  const { openInvestors, activeRound, canEdit } = useFundraiseState()
  const { ask } = useDesk()
  const [shown, setShown] = useState(atFirst)
  const [chosenId, setChosenId] = useState<string>()
  // A missing list and an empty one both count as having no sectors, and an editor is then asked
  // to name them.
  const hasSectors = Boolean(activeRound.details.sectors?.length)
  // Whoever said nothing of the company's sectors shares none with anybody.
  const round = useMemo(
    () => ({
      ...activeRound,
      details: { ...activeRound.details, sectors: activeRound.details.sectors ?? [] },
    }),
    [activeRound],
  )
  // `map` makes a new array, so sorting in place leaves the state's list alone. Investors with
  // equal scores keep the order they had there.
  const ranked = useMemo(
    () =>
      openInvestors
        .map((investor) => ({ investor, score: investorScore(investor, round) }))
        .sort((a, b) => b.score - a.score),
    [openInvestors, round],
  )
  // Searches the whole ranking, not just the rows shown. Before a choice, or once the chosen
  // investor is no longer open, the best ranked one takes the place, so `chosen` is undefined only
  // when nobody is left to rank.
  const chosen = ranked.find(({ investor }) => investor.id === chosenId) ?? ranked[0]
  if (!chosen) {
    return (
      <EmptyState
        icon={ClipboardList}
        title="Nobody to rate yet"
        description="Each investor gets a score here for how well they suit the round."
        actionLabel={canEdit ? 'Add investor' : undefined}
        onAction={() => ask({ kind: 'investor' })}
        className="m-auto"
      />
    )
  }
  // The dimensions are evaluated against the same completed `round` that the ranking used, so bars
  // and total rest on equal data. Each value is rounded only for its bar. The pressed button is
  // found by comparing objects, which works because `chosen` comes from the same ranking as the
  // rows.
  return (
    <>
      {!hasSectors && canEdit && (
        <Notice>
          The score doesn’t know your company’s sectors yet.{' '}
          <button
            type="button"
            className="underline"
            onClick={() => ask({ kind: 'round', round: activeRound })}
          >
            Name them
          </button>
        </Notice>
      )}
      <div className="grid grid-cols-1 items-start gap-4 @3xl/view:grid-cols-2">
        <Panel title="Ranked by fit">
          <ol className="flex flex-col">
            {ranked.slice(0, shown).map(({ investor, score }) => (
              <InvestorRow key={investor.id} investor={investor}>
                <StageBadge stage={investor.stage} />
                <Button
                  variant={investor === chosen.investor ? 'outline' : 'ghost'}
                  size="sm"
                  aria-label={`Why ${investor.name} has ${score}`}
                  aria-pressed={investor === chosen.investor}
                  className="relative w-12 tabular-nums"
                  onClick={() => setChosenId(investor.id)}
                >
                  {score}
                </Button>
              </InvestorRow>
            ))}
          </ol>
          {shown < ranked.length && (
            <Button variant="outline" size="sm" onClick={() => setShown(shown + atFirst)}>
              Show more
            </Button>
          )}
        </Panel>
        <Panel title={`Why ${chosen.investor.name} has ${chosen.score}`} className="sticky top-0">
          <ul className="flex flex-col gap-3">
            {investorScoreDimensions.map(({ id, label, weight, evaluate, explain }) => (
              <li key={id}>
                <ScoreBar
                  label={`${label}, ${weight}%`}
                  value={Math.round(evaluate(chosen.investor, round))}
                  max={100}
                />
                <p className="mt-1 text-muted-foreground text-xs">
                  {explain(chosen.investor, activeRound.currency)}
                </p>
              </li>
            ))}
          </ul>
        </Panel>
      </div>
    </>
  )
}
