/*
 * Shows how well the mandates of funds fit the company: its profile on top, then the mandates by
 * falling score. mandateScore gives the number that orders the list and fills the tile, and
 * mandateFit turns the same number into the level of the badge, so order, tile and badge agree. An
 * opened mandate shows its score in each dimension, and its notes if it has some.
 */
import { Bar } from '#core/ui/Bar.tsx'
import { scoreColor } from '#core/ui/Gauge.tsx'
import { Panel } from '#core/ui/Panel.tsx'
import { LookBadge } from '../../parts/marks.tsx'
import { useMoney } from '../../parts/money.ts'
import { OpenEntries } from '../../parts/OpenEntries.tsx'
import { RowHead } from '../../parts/RowHead.tsx'
import { ScoreTile } from '../../parts/ScoreTile.tsx'
import { useFundraiseState } from '../../records/fundraise.ts'
import {
  type FundMandate,
  MANDATE_FIT_LEVELS,
  mandateDimensions,
  mandateFit,
  mandateScore,
  mandates,
} from './funds.ts'

/**
 * Works on a copy, as the rows are read-only and sort changes its array. The score is computed
 * anew in each comparison, so mandateScore must give the same number for the same mandate.
 */
const bestFirst = <Row extends FundMandate>(rows: readonly Row[]) =>
  [...rows].sort((a, b) => mandateScore(b) - mandateScore(a))

/** Funds whose mandates fit the company, the best first. */
export default function FundMatcher() {
  return (
    <>
      <CompanyProfile />
      <OpenEntries
        register={mandates}
        arrange={bestFirst}
        head={(mandate) => {
          const score = mandateScore(mandate)
          return (
            <RowHead lead={<ScoreTile score={score} />} title={mandate.fund} detail={mandate.firm}>
              <LookBadge look={MANDATE_FIT_LEVELS[mandateFit(score)]} />
            </RowHead>
          )
        }}
        body={(mandate) => (
          <div className="flex flex-col gap-3">
            <ul className="grid grid-cols-2 gap-3 @2xl/view:grid-cols-4">
              {Object.entries(mandateDimensions).map(([key, label]) => {
                // Object.entries gives its keys as plain strings, so the cast tells TypeScript
                // that they name dimensions. A key added to mandateDimensions shows up here by
                // itself and needs a number under the same name in the mandate.
                const score = mandate[key as keyof typeof mandateDimensions]
                // The bar takes a fraction, so a score of 80 fills 0.8 of it, while the colour is
                // chosen from the score itself.
                return (
                  <li key={key} className="flex flex-col gap-1">
                    <span className="flex justify-between">
                      {label}
                      <span className="tabular-nums">{score}</span>
                    </span>
                    <Bar fraction={score / 100} color={scoreColor(score)} />
                  </li>
                )
              })}
            </ul>
            {mandate.notes && <p className="whitespace-pre-line">{mandate.notes}</p>}
          </div>
        )}
      />
    </>
  )
}

/** The company's side of the match, as its round says it. */
function CompanyProfile() {
  const { activeRound } = useFundraiseState()
  const { short } = useMoney()
  const { type, targetAmount, details } = activeRound
  // Parts may be missing: without sectors the value is undefined, and a revenue of 0 counts as not
  // given. The stage drops an empty part before joining, so no stray comma is left.
  const facts = [
    ['Sector', details.sectors?.join(', ')],
    ['Stage', [type, short(targetAmount)].filter(Boolean).join(', ')],
    ['Revenue', details.arr ? `${short(details.arr)} a year` : undefined],
    ['What it does', details.tagline],
  ]
  // With `||` instead of `??`, empty text also turns into the dash, and an empty company name into
  // “Your company”.
  return (
    <Panel title={details.company || 'Your company'}>
      <dl className="grid grid-cols-1 gap-3 @2xl/view:grid-cols-4">
        {facts.map(([label, value]) => (
          <div key={label}>
            <dt className="text-muted-foreground text-xs">{label}</dt>
            <dd>{value || '—'}</dd>
          </div>
        ))}
      </dl>
    </Panel>
  )
}
