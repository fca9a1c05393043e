import { useQuery } from '@tanstack/react-query'
import {
  buildProfitAndLoss,
  type Comparative,
  comparativePeriods,
  type StatementGrouping,
  type StatementLine,
  type StatementSpan,
  statementPeriod,
} from '#lib/reports/profitAndLoss.ts'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import { accounts } from '../../ledger/accounts/accounts.ts'
import { useLineChoices } from '../../ledger/journal/lineChoices.ts'
import { type LedgerSum, ledgerSums } from '../../ledger/sums.ts'
import { combineQueries } from '../kit/combineQueries.ts'

export interface StatementParameters {
  year: number
  /** Counted from 1. */
  month: number
  span: StatementSpan
  comparative: Comparative
  groupBy: StatementGrouping
}

/** The column that a grouping goes by, and how sums are split by it. */
export const groupingColumns = {
  department: { column: 'cost_center_id', by: 'cost_center' },
  class: { column: 'class_id', by: 'class' },
  project: { column: 'project_id', by: 'project' },
} as const

/** What was earned and spent in a month, beside other months and split by a dimension. */
export function useProfitAndLoss({ year, month, span, comparative, groupBy }: StatementParameters) {
  const company = useActiveCompany()
  const companyId = company?.id ?? null
  const choices = useLineChoices()
  const spans = [span, company?.fiscal_year_start ?? 1] as const
  const primary = statementPeriod(year, month, ...spans)
  const comparatives = comparativePeriods(primary, year, month, comparative, ...spans)
  const all = [primary, ...comparatives]
  const grouping = groupBy === 'none' ? undefined : groupingColumns[groupBy]

  const query = combineQueries(
    [
      accounts.useList(companyId).query,
      useQuery(
        ledgerSums(companyId, {
          from: all.map(({ from }) => from).sort()[0],
          to: all
            .map(({ to }) => to)
            .sort()
            .at(-1),
          by: ['month', ...(grouping ? [grouping.by] : [])],
        }),
      ),
    ],
    (chart, sums) => {
      const byId = new Map(chart.map((account) => [account.id, account]))
      const groupOf = (sum: LedgerSum) => {
        const key = grouping && sum[grouping.column]
        if (!grouping || !key)
          return { group_key: null, group_label: grouping ? 'Unassigned' : null }
        const known = choices[grouping.column].find(({ id }) => id === key)
        return { group_key: key, group_label: known?.label ?? 'Unknown' }
      }
      const lines = sums.map(
        (sum): StatementLine => ({
          ...byId.get(sum.account_id),
          account_id: sum.account_id,
          entry_date: sum.month!,
          debit: sum.debit,
          credit: sum.credit,
          ...groupOf(sum),
        }),
      )
      return buildProfitAndLoss(lines, primary, comparatives, groupBy)
    },
  )
  return { query, periods: { primary, comparatives } }
}
