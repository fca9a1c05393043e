/*
 * Ranks the open investors by how well they fit the profile from `useFitProfile` and lets the user
 * search them. `scoreInvestorFit` gives the signals for each investor and `compositeOf` condenses
 * them into the one number used for the order and the tile. The signals are kept with the entry,
 * so the opened row explains the same score that placed it. Searching happens after ranking and
 * only hides rows.
 */
import { useMemo, useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { matchesSearch } from '#lib/text.ts'
import { useMoney } from '../../parts/money.ts'
import { OpenRows } from '../../parts/OpenRows.tsx'
import { RowHead } from '../../parts/RowHead.tsx'
import { ScoreTile } from '../../parts/ScoreTile.tsx'
import { useFundraiseState } from '../../records/fundraise.ts'
import { compositeOf, scoreInvestorFit } from './scoreInvestorFit.ts'
import { useFitProfile } from './useFitProfile.ts'

/**
 * Both limits belong to the better colour: 70 is a success and 69 a warning, 40 is a warning and
 * 39 destructive. The score comes in unrounded, so 69.6 is printed as 70 but still has the warning
 * colour.
 */
const colorOf = (score: number) =>
  score >= 70 ? 'var(--success)' : score >= 40 ? 'var(--warning)' : 'var(--destructive)'

/** The best fits first, each with its reasons. */
export function InvestorFitList() {
  const { openInvestors } = useFundraiseState()
  const profile = useFitProfile()
  const { short } = useMoney()
  const [search, setSearch] = useState('')
  // Scoring depends on the investors and the profile but not on the search, so typing doesn't
  // score everybody again. `map` makes a new array, which keeps the sort from reordering the
  // shared `openInvestors`. Investors with equal composites stay in the order they came in.
  const entries = useMemo(
    () =>
      openInvestors
        .map((investor) => {
          // The signals are stored along with the composite because the body of the row lists each
          // of them with its reasoning.
          const signals = scoreInvestorFit(investor, profile)
          return { id: investor.id, investor, signals, composite: compositeOf(signals) }
        })
        .sort((a, b) => b.composite - a.composite),
    [openInvestors, profile],
  )
  // Name, firm and every sector are searched, so a sector matches even when it isn't among the
  // three shown in the row's detail. A missing firm is searched as an empty text. Filtering keeps
  // the order, so the best remaining fit still stands first.
  const shown = entries.filter(({ investor: { name, firm, sectorFocus } }) =>
    matchesSearch(search, [name, firm ?? '', ...sectorFocus]),
  )
  // All rows go into a single group with an empty key, as `OpenRows` takes groups and this list
  // has no headings. A check size counts as unknown only when both ends are missing or 0.
  return (
    <>
      <SearchField label="Search investors" value={search} onValueChange={setSearch} />
      <OpenRows
        groups={[{ key: '', rows: shown }]}
        head={({ investor, composite }) => (
          <RowHead
            lead={<ScoreTile score={composite} />}
            title={
              <span className="flex items-center gap-2">
                <span className="truncate">{investor.name}</span>
                <Badge tone={investor.type === 'lead' ? 'primary' : 'neutral'}>
                  {investor.type === 'lead' ? 'Lead' : 'Follow-on'}
                </Badge>
              </span>
            }
            detail={[investor.firm, investor.sectorFocus.slice(0, 3).join(', ')]
              .filter(Boolean)
              .join(' · ')}
          >
            <span className="font-normal text-muted-foreground text-xs tabular-nums">
              {investor.checkSizeMin || investor.checkSizeMax
                ? `${short(investor.checkSizeMin ?? 0)}-${short(investor.checkSizeMax ?? 0)}`
                : 'Check size unknown'}
            </span>
          </RowHead>
        )}
        body={({ investor, signals }) => (
          <div className="flex flex-col gap-3">
            <ul className="grid grid-cols-1 gap-3 @3xl/view:grid-cols-2">
              {signals.map(({ label, score, reasoning }) => (
                <li key={label} className="flex flex-col gap-1">
                  <p className="flex justify-between">
                    {label}
                    <span className="tabular-nums">{Math.round(score)}</span>
                  </p>
                  <Bar fraction={score / 100} color={colorOf(score)} />
                  <p className="text-muted-foreground text-xs">{reasoning}</p>
                </li>
              ))}
            </ul>
            {investor.portfolioCompanies.length > 0 && (
              <p className="flex flex-wrap items-center gap-1.5">
                <span className="text-2xs text-muted-foreground">NOTABLE PORTFOLIO</span>
                {investor.portfolioCompanies.map((company) => (
                  <Badge key={company}>{company}</Badge>
                ))}
              </p>
            )}
          </div>
        )}
      />
    </>
  )
}
