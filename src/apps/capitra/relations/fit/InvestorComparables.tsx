/*
 * Compares up to four investors on the scores that `scoreInvestorDimensions` gives them. The only
 * state is the list of chosen ids; investors, scores and the remaining options are worked out from
 * it on every render, so the cards and the table can't disagree. Adding or removing somebody just
 * replaces that list. The upper part shows one card or picker per slot, and the table below sets
 * the same investors against each other, one dimension per row.
 */
import { Plus, X } from 'lucide-react'
import { useState } from 'react'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Panel } from '#core/ui/Panel.tsx'
import type { FundraiseInvestor } from '#lib/fundraising/records.ts'
import { LookBadge } from '../../parts/marks.tsx'
import { useMoney } from '../../parts/money.ts'
import { hues } from '../../parts/styles.ts'
import { useFundraiseState } from '../../records/fundraise.ts'
import { NoInvestors } from '../NoInvestors.tsx'
import { overallOf, scorecardTier, scoreInvestorDimensions } from './scoreInvestorDimensions.ts'

/**
 * Caps the comparison as well as laying it out: a picker only appears in a free slot, so with four
 * investors shown there is no way to add a fifth.
 */
const slots = 4

/** A few investors side by side, on six scales. */
export default function InvestorComparables() {
  const { openInvestors, investorOf, now } = useFundraiseState()
  const { short } = useMoney()
  // The initializer runs on the first render only. It picks the three open investors with the
  // highest overall score, which leaves one slot free; later changes in score don't alter the
  // choice. Sorting works on the array made by `map`, so `openInvestors` keeps its order.
  const [ids, setIds] = useState<readonly string[]>(() =>
    openInvestors
      .map((investor) => ({
        id: investor.id,
        score: overallOf(scoreInvestorDimensions(investor, now)),
      }))
      .sort((a, b) => b.score - a.score)
      .slice(0, 3)
      .map(({ id }) => id),
  )
  // Has to stay below the hooks, which React needs called in the same order on every render.
  if (openInvestors.length === 0) {
    return <NoInvestors>Put a few side by side to decide whom to give your time.</NoInvestors>
  }
  // An id that no longer leads to an investor, for instance after a deletion, gives an empty array
  // and so takes up no slot.
  const compared = ids.flatMap((id) => {
    const investor = investorOf(id)
    if (!investor) return []
    // `short` is passed here because the details are shown, while the ranking above needs only the
    // scores. Without a contact day, the engagement detail is replaced by plain words; its score
    // stays as it is.
    const dimensions = scoreInvestorDimensions(investor, now, short).map((dimension) =>
      dimension.key === 'engagement' && !investor.lastContactDate
        ? { ...dimension, detail: 'Never contacted' }
        : dimension,
    )
    return [{ investor, dimensions, overall: overallOf(dimensions) }]
  })
  // Those already chosen are left out, so nobody can be picked twice, which would also give two
  // list items the same key.
  const options = openInvestors
    .filter(({ id }) => !ids.includes(id))
    .map(({ id, name, firm }) => ({ value: id, text: name, detail: firm }))
  return (
    <>
      <ul className="grid grid-cols-2 gap-3 @3xl/view:grid-cols-4">
        {Array.from({ length: slots }, (_, i) => {
          // Undefined past the last compared investor. With three compared, positions 0 to 2 are
          // cards and position 3 is a picker. Filled slots are keyed by investor id, so a card
          // stays tied to its investor when one before it is removed.
          const one = compared[i]
          return (
            <li key={one?.investor.id ?? `empty ${i}`}>
              {one ? (
                <ComparableSlotCard
                  {...one}
                  onRemove={() => setIds(ids.filter((id) => id !== one.investor.id))}
                />
              ) : (
                <Combobox
                  options={options}
                  most={100}
                  value={null}
                  onValueChange={(id) => setIds([...ids, id])}
                  trigger={
                    <button
                      type="button"
                      aria-label="Add Investor"
                      className="flex min-h-30 w-full flex-col items-center justify-center gap-2 rounded-lg border border-dashed text-muted-foreground hover:border-success hover:text-success"
                    >
                      <Plus aria-hidden className="size-5" />
                      Add Investor
                    </button>
                  }
                />
              )}
            </li>
          )
        })}
      </ul>
      {compared[0] && (
        <Panel title="Dimension by dimension">
          <div className="relative overflow-x-auto">
            <table className="w-full min-w-xl">
              <tbody>
                {compared[0].dimensions.map(({ key, label }, row) => {
                  // Dimensions are matched by position, not by key, so the scorer has to return
                  // the same dimensions in the same order for every investor. With scores of 80,
                  // 65 and 80 the best is 80, and both investors who have it are highlighted.
                  const best = Math.max(...compared.map(({ dimensions }) => dimensions[row]!.score))
                  return (
                    <tr key={key} className="border-b align-top last:border-0">
                      <th className="w-40 py-2 pr-3 text-left font-normal">{label}</th>
                      {compared.map(({ investor, dimensions }) => {
                        // The assertion rests on the same rule: a shorter list for one investor
                        // would make this undefined and break the render.
                        const { score, detail } = dimensions[row]!
                        return (
                          <td key={investor.id} className="px-3 py-2">
                            <span
                              className={score === best ? 'font-semibold text-success' : undefined}
                            >
                              {score}
                            </span>
                            <Bar fraction={score / 100} className="my-1" />
                            <span className="text-muted-foreground text-xs">{detail}</span>
                          </td>
                        )
                      })}
                    </tr>
                  )
                })}
              </tbody>
            </table>
          </div>
        </Panel>
      )}
    </>
  )
}

/**
 * The caller spreads a whole compared entry into the card, so `dimensions` is handed over too; the
 * card neither declares nor uses it.
 */
interface ComparableSlotCardProps {
  investor: FundraiseInvestor
  overall: number
  onRemove: () => void
}

function ComparableSlotCard({ investor, overall, onRemove }: ComparableSlotCardProps) {
  // The tier gives a label and the name of a hue. The classes for that hue come from `hues`, and
  // together they form the look the badge expects.
  const { label, hue } = scorecardTier(overall)
  return (
    <Card className="group relative flex h-full flex-col gap-2">
      <IconButton
        icon={X}
        size="icon-sm"
        label={`Remove ${investor.name}`}
        className="absolute top-2 right-2 not-group-hover:out-of-sight"
        onClick={onRemove}
      />
      <p className="truncate pr-6 font-medium">{investor.name}</p>
      <p className="truncate text-muted-foreground text-xs">{investor.firm}</p>
      <p className="flex items-center gap-2">
        <span className="font-semibold text-2xl tabular-nums">{overall}</span>
        <LookBadge look={{ label, ...hues[hue] }} />
      </p>
      <Bar fraction={overall / 100} className="mt-auto" />
    </Card>
  )
}
