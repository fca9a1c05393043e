import { isStockAward } from '#lib/grants/grant.ts'
import { plannedVests } from '#lib/grants/vesting.ts'
import { withTerms } from '#lib/notes/grantTerms.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { useFigures } from '../../parts/useFigures.ts'
import { grantTypes, vestingSchedules } from '../grantWords.ts'
import { buildWizardGrant, type WizardGrant } from './wizardGrant.ts'

/** The grant as it will be stored, in words. */
export function GrantReview({ grant }: { grant: WizardGrant }) {
  const { companyId, format } = useEquity()
  const { formatPrice } = useFigures()
  const row = withTerms({ id: '', ...buildWizardGrant(grant, companyId) })
  const [first] = plannedVests(row).filter(({ shares }) => shares > 0)
  const count = format.formatNumber
  const facts = [
    ['Recipient', [row.recipient_name, row.recipient_email].filter(Boolean).join(', ')],
    ['Grant', `${count(row.shares_granted)} shares, ${grantTypes[row.grant_type]?.label}`],
    ...(isStockAward(row) ? [] : [['Strike price', formatPrice(row.strike_price)]]),
    ['Granted on', format.formatDate(row.grant_date)],
    [
      'Vesting',
      row.vesting_end_date
        ? `${vestingSchedules[row.vesting_schedule]} over ${row.vesting_period_months} months, until ${format.formatDate(row.vesting_end_date)}`
        : 'At once',
    ],
    ...(first
      ? [['First to vest', `${count(first.shares)} on ${format.formatDate(first.vestDate)}`]]
      : []),
    ...(row.terms?.conditions ?? []).map(({ label, sharesPct }) => [
      'Condition',
      sharesPct === undefined ? label : `${label}, for ${sharesPct}% of the grant`,
    ]),
    ...(row.terms?.terms ?? []).map((line) => {
      const [, name = 'Terms', value = line] = /^([^:]+): (.+)/.exec(line) ?? []
      return [name, value]
    }),
  ]
  return (
    <dl className="grid max-w-3xl grid-cols-[auto_1fr] gap-x-8 gap-y-2 rounded-lg border bg-card p-4">
      {facts.map(([name, value]) => (
        <div key={`${name}${value}`} className="contents">
          <dt className="text-muted-foreground">{name}</dt>
          <dd className="tabular-nums">{value}</dd>
        </div>
      ))}
    </dl>
  )
}
