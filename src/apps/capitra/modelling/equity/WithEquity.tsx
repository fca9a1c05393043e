/*
 * Finds the cap table for the fundraise and passes it to its children as a RoundEquity. A sample
 * gets an invented company; otherwise OwnEquity loads the company named in the round's facts and
 * shows a locked, failed or empty state when there is nothing to pass on. The children are a
 * function that gets a ready equity, so the views inside needn't handle these states.
 */
import { ChartPie, Lock } from 'lucide-react'
import { type ReactNode, useMemo } from 'react'
import { useNavigate } from 'react-router'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useCompanyEquity } from '../../../sharewick/public.ts'
import { useFundraiseState } from '../../records/fundraise.ts'
import { useRoundFacts } from '../useRoundFacts.ts'
import { type RoundEquity, roundEquityOf } from './roundEquity.ts'
import { sampleEquity } from './sampleEquity.ts'

interface WithEquityProps {
  children: (equity: RoundEquity) => ReactNode
}

/** What rests on the company's cap table: the one that the equity app keeps, or a sample's. */
export function WithEquity({ children }: WithEquityProps) {
  const { isSample, today } = useFundraiseState()
  // sampleEquity builds new objects on every call, so the memo keeps one equity across renders;
  // memos further down that depend on it would otherwise run again each time. Outside a sample it
  // holds false.
  const sample = useMemo(
    () => isSample && roundEquityOf(sampleEquity(today), today),
    [isSample, today],
  )
  // OwnEquity is a component of its own, so its hooks, the company query among them, don't run for
  // a sample.
  return sample ? children(sample) : <OwnEquity>{children}</OwnEquity>
}

function OwnEquity({ children }: WithEquityProps) {
  const { today, activeRound, canEdit } = useFundraiseState()
  const { facts, keep } = useRoundFacts()
  const { companies, isClosed, query } = useCompanyEquity(facts.companyId)
  const navigate = useNavigate()
  if (isClosed) {
    return (
      <EmptyState
        icon={Lock}
        title="The cap table isn’t open to you"
        description="Whoever manages the company can let you see all of it."
        className="m-auto"
      />
    )
  }
  // A table without any shares counts as empty, just like no company. Amounts aren't converted:
  // they stay in the company's currency, and a notice says so when the round's differs.
  return (
    <QueryView
      query={query}
      failure="The cap table could not be loaded."
      isEmpty={(company) => company === null || company.capital.table.fullyDilutedShares === 0}
      empty={
        <EmptyState
          icon={ChartPie}
          title="No cap table yet"
          description="Set up your company and its holders once, and everything here is worked out from them."
          actionLabel="Open Sharewick"
          onAction={() => navigate('/sharewick')}
          className="m-auto"
        />
      }
    >
      {(company) =>
        company && (
          <>
            {companies.length > 1 && (
              <Select
                aria-label="Company"
                className="w-64"
                disabled={!canEdit}
                options={companies.map(({ id, name }) => ({ value: id, label: name }))}
                value={company.id}
                onValueChange={(companyId) => keep({ companyId })}
              />
            )}
            {company.currency !== activeRound.currency && (
              <Notice>
                {company.name} keeps its cap table in {company.currency}, this round is in{' '}
                {activeRound.currency}. Amounts here are in {company.currency}.
              </Notice>
            )}
            {children(roundEquityOf(company, today))}
          </>
        )
      }
    </QueryView>
  )
}
