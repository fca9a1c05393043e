/*
 * Counts the given clauses by risk and by type and draws each tally as a pie chart.
 */
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { clauseTypeLabels, type RiskLevel, riskLevels } from '#lib/contracts/contracts.ts'
import type { ContractClause } from '../records/clauses.ts'

/** How the clauses of the library divide by risk and by type. */
export function ClauseLibraryCharts({ clauses }: { clauses: readonly ContractClause[] }) {
  // Keys keep the order in which they first appear: low, high, low gives [['low', 2], ['high',
  // 1]]. A kind without clauses gets no entry and so no slice.
  const count = (by: (clause: ContractClause) => string) => {
    const counts = new Map<string, number>()
    for (const clause of clauses) counts.set(by(clause), (counts.get(by(clause)) ?? 0) + 1)
    return [...counts]
  }
  // A level that riskLevels doesn't know keeps its raw text as its name and borrows the colour of
  // none.
  const levels = count(({ risk_level }) => risk_level).map(([level, value]) => ({
    name: riskLevels[level as RiskLevel]?.label ?? level,
    value,
    color: (riskLevels[level as RiskLevel] ?? riskLevels.none).color,
  }))
  const types = count(({ clause_type }) => clause_type).map(([type, value]) => ({
    name: clauseTypeLabels[type] ?? type,
    value,
  }))
  return (
    <div className="grid gap-4 @2xl/view:grid-cols-2">
      <ChartCard
        title="Risk Level Distribution"
        kind="pie"
        data={levels}
        xKey="name"
        series={[{ key: 'value', label: 'Clauses' }]}
      />
      <ChartCard
        title="Clause Type Breakdown"
        kind="pie"
        data={types}
        xKey="name"
        series={[{ key: 'value', label: 'Clauses' }]}
      />
    </div>
  )
}
