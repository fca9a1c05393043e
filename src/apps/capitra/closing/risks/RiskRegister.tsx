/*
 * Shows the risk register as an entry list with a heat grid above it. OpenEntries takes the
 * register definition from risks.ts and three render functions, and worstFirst sets the order of
 * the rows. Each heading derives its number, label and hue from the same score, while the grid
 * counts only risks that aren't resolved.
 */
import { HeatGrid } from '#core/ui/HeatGrid.tsx'
import { Panel } from '#core/ui/Panel.tsx'
import { lookOf } from '../../parts/looks.ts'
import { LookBadge } from '../../parts/marks.tsx'
import { OpenEntries } from '../../parts/OpenEntries.tsx'
import { RowHead } from '../../parts/RowHead.tsx'
import { hues } from '../../parts/styles.ts'
import { type RiskLevel, riskScore, riskScoreBand } from './riskScore.ts'
import { RISK_CATEGORIES, RISK_LEVEL_COLORS, RISK_STATUSES, type Risk, risks } from './risks.ts'

/**
 * Runs from mildest to gravest. The grid takes its column order from here and its row order from
 * the reverse, and these keys must match the stored likelihood and impact exactly.
 */
const levels = ['low', 'medium', 'high', 'critical'] as const
const scoreOf = ({ likelihood, impact }: Pick<Risk, 'likelihood' | 'impact'>) =>
  riskScore(likelihood as RiskLevel, impact as RiskLevel)
const isLive = ({ status }: Pick<Risk, 'status'>) => status !== 'resolved'

/**
 * Unresolved risks come before resolved ones whatever their score; only within each group does the
 * higher score win. Live risks scoring 3, 8 and 6 come out as 8, 6, 3, and a resolved 16 still
 * follows them. It sorts a copy because the incoming rows are readonly, and ties keep their
 * incoming order.
 */
const worstFirst = <Row extends Risk>(rows: readonly Row[]) =>
  [...rows].sort((a, b) => Number(isLive(b)) - Number(isLive(a)) || scoreOf(b) - scoreOf(a))

/** What could go wrong, the worst first. */
export default function RiskRegister() {
  return (
    <OpenEntries
      register={risks}
      arrange={worstFirst}
      summary={(rows) => <RiskMatrix rows={rows.filter(isLive)} />}
      head={(risk) => {
        const score = scoreOf(risk)
        const { label, hue } = riskScoreBand(score)
        return (
          <RowHead
            lead={
              <span className={`w-6 text-right tabular-nums ${hues[hue].color}`} title={label}>
                {score}
              </span>
            }
            title={risk.title}
          >
            <LookBadge look={lookOf(RISK_CATEGORIES, risk.category)} />
            <LookBadge look={{ label, ...hues[hue] }} />
            <LookBadge look={lookOf(RISK_STATUSES, risk.status)} />
          </RowHead>
        )
      }}
      body={({ likelihood, impact, owner, mitigation }) => (
        <div className="flex flex-col gap-2">
          <p className="text-muted-foreground">
            {lookOf(RISK_LEVEL_COLORS, likelihood).label} likelihood,{' '}
            {lookOf(RISK_LEVEL_COLORS, impact).label.toLowerCase()} impact
            {owner && `. ${owner} sees to it.`}
          </p>
          {mitigation && <p className="whitespace-pre-line">{mitigation}</p>}
        </div>
      )}
    />
  )
}

function RiskMatrix({ rows }: { rows: readonly Risk[] }) {
  // Needs an exact match on both levels, so a row with any other level counts in the panel's live
  // total but in no cell.
  const countAt = (likelihood: string, impact: string) =>
    rows.filter((row) => row.likelihood === likelihood && row.impact === impact).length
  const labelOf = (level: string) => lookOf(RISK_LEVEL_COLORS, level).label
  // Puts critical likelihood in the top row. The describe callback must index this reversed list
  // for rows and `levels` for columns, or its text would name another cell than the one shown.
  const likelihoods = levels.toReversed()
  return (
    <Panel title="How likely, and how bad" aside={`${rows.length} live`} className="max-w-2xl">
      <HeatGrid
        label="Risks by likelihood and impact"
        columns={levels.map(labelOf)}
        rows={likelihoods.map((likelihood) => ({
          label: labelOf(likelihood),
          values: levels.map((impact) => countAt(likelihood, impact)),
        }))}
        write={(value) => (value > 0 ? String(value) : '')}
        describe={(row, column) =>
          `${countAt(likelihoods[row]!, levels[column]!)} of ${labelOf(likelihoods[row]!).toLowerCase()} likelihood and ${labelOf(levels[column]!).toLowerCase()} impact`
        }
      />
    </Panel>
  )
}
