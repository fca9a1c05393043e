import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { supabase } from '#core/data/client.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import {
  computePortfolioCompanyStats,
  type PortfolioCompany,
  type PortfolioRows,
  type PortfolioStats,
} from './portfolioStats.ts'

/** The first failure in their own order, so that the same trouble is always told in the same words. */
async function allOf<T extends readonly unknown[]>(
  reads: {
    [K in keyof T]: Promise<T[K]>
  },
): Promise<T> {
  const answers = await Promise.allSettled(reads)
  const failed = answers.find((answer) => answer.status === 'rejected')
  if (failed) throw failed.reason
  return answers.map((answer) => (answer as PromiseFulfilledResult<unknown>).value) as unknown as T
}

/** The records of all the companies in one load, however many there are. */
const portfolioRows = (companyIds: string[]) =>
  tableQuery<PortfolioRows>({
    key: ['sharewick-portfolio-stats', companyIds.join(',')],
    tables: [
      'sharewick_shareholders',
      'sharewick_funding_rounds',
      'sharewick_option_grants',
      'sharewick_share_classes',
    ],
    enabled: companyIds.length > 0,
    staleTime: 60_000,
    read: async (signal) => {
      const [shareholders, rounds, grants, shareClasses] = await allOf([
        readAll((from, to) =>
          supabase
            .from('sharewick_shareholders')
            .select('id, company_id, shares, archived_at')
            .in('company_id', companyIds)
            .order('id')
            .range(from, to)
            .abortSignal(signal),
        ),
        readAll((from, to) =>
          supabase
            .from('sharewick_funding_rounds')
            .select(
              'id, company_id, name, status, round_date, raised_amount, post_money_valuation, notes, archived_at',
            )
            .in('company_id', companyIds)
            .order('round_date')
            .order('id')
            .range(from, to)
            .abortSignal(signal),
        ),
        readAll((from, to) =>
          supabase
            .from('sharewick_option_grants')
            .select(grantColumns)
            .in('company_id', companyIds)
            .order('id')
            .range(from, to)
            .abortSignal(signal),
        ),
        readAll((from, to) =>
          supabase
            .from('sharewick_share_classes')
            .select('id, company_id, class_type, authorized_shares, archived_at')
            .in('company_id', companyIds)
            .order('id')
            .range(from, to)
            .abortSignal(signal),
        ),
      ])
      return { shareholders, rounds, grants, shareClasses }
    },
  })

const noStats: PortfolioStats = new Map()

/** What tells how much of a pool a grant takes today, that of people who have left included. */
const grantColumns =
  'id, company_id, shares_granted, shares_exercised, status, archived_at, grant_type, grant_date, vesting_start_date, vesting_end_date, vesting_period_months, cliff_months, vesting_schedule, termination_date, exercise_window_days, ptt_window_days_override, expiration_date, early_vests, notes'

export function usePortfolioStats(companies: readonly PortfolioCompany[]) {
  const ids = companies.map(({ id }) => id).sort()
  const { data, error, refetch, isLoading } = useQuery(portfolioRows(ids))
  const stats = useMemo<PortfolioStats>(
    () =>
      data
        ? new Map(
            companies.map(({ id, option_pool_authorized: pool }) => [
              id,
              computePortfolioCompanyStats(id, data, pool),
            ]),
          )
        : noStats,
    [data, companies],
  )
  return { stats, isLoading, error, refetch }
}
