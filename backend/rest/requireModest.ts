import type { Limits } from '../limits.ts'
import type { Comparison, Condition, SelectItem } from './grammar.ts'
import type { Query } from './readRows.ts'
import { tooMuch } from './restError.ts'

/** Refuses a request that would keep the database busy merely by what it asks for. */
export function requireModest(select: SelectItem[], query: Query, limits: Limits): void {
  const queries = queriesIn(query)
  const comparisons = queries.flatMap(({ conditions }) => conditions.flatMap(flat))
  const orders = queries.flatMap(({ order }) => order)
  if (comparisons.length + orders.length > limits.conditions) {
    throw tooMuch('filters and sort keys', limits.conditions)
  }
  const embeds = embedsIn(select)
  if (embeds > limits.embeds) throw tooMuch('embedded records', limits.embeds)
  if (depthOf(select) > limits.depth) throw tooMuch('levels of embedded records', limits.depth)
}

/** The query of the table itself, and those of the embedded records. */
const queriesIn = (query: Query): Query[] => [
  query,
  ...[...query.embedded.values()].flatMap(queriesIn),
]

const flat = (condition: Condition): Comparison[] =>
  condition.kind === 'group' ? condition.conditions.flatMap(flat) : [condition]

const embedsIn = (select: SelectItem[]): number =>
  select.reduce((sum, item) => sum + (item.kind === 'embed' ? 1 + embedsIn(item.select) : 0), 0)

const depthOf = (select: SelectItem[]): number =>
  Math.max(0, ...select.map((item) => (item.kind === 'embed' ? 1 + depthOf(item.select) : 0)))
