import { useQuery } from '@tanstack/react-query'
import type { QueryState } from '#core/ui/QueryView.tsx'
import { addDays, localToday } from '#lib/day.ts'
import { rememberLast } from '#lib/rememberLast.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { joinQueries } from '../parts/joinQueries.ts'
import { useCapTable } from '../parts/useCapTable.ts'
import { type FundingRound, useRounds } from '../records/rounds.ts'
import { ledgerSince } from '../records/transactions.ts'
import { type ClosingRecords, closingRecords } from './closingRecords.ts'

const recordsOf = rememberLast(closingRecords)

export function useClosingRecords(round: FundingRound): QueryState<ClosingRecords> {
  const { company, companyId } = useEquity()
  const today = localToday()
  const dayBefore = addDays(round.round_date ?? today, -1)
  const { data, ...state } = joinQueries([
    useCapTable(),
    useRounds(companyId).query,
    useQuery(ledgerSince(companyId, dayBefore)),
  ])
  if (!data) return { ...state, data: undefined }
  return { ...state, data: recordsOf(round, ...data, company.option_pool_authorized, today) }
}
