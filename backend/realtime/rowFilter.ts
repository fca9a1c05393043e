import { type Columns, conditionSql } from '../rest/conditions.ts'
import { parseFilter } from '../rest/grammar.ts'
import { RestError } from '../rest/restError.ts'
import { Statement } from '../rest/statement.ts'

/** The conditions of a subscription to row changes, ready for a `where`; values stay parameters. */
export interface RowFilter {
  columns: string[]
  /** The name that the conditions have for the row. */
  row: string
  sql: string
  /** From the second parameter on: the first holds the rows in question. */
  params: string[]
}

export class BadFilter extends Error {}

export function readFilter(text: string, relation: Columns): RowFilter {
  const statement = new Statement()
  statement.value('[]', 'jsonb')
  const row = statement.alias()
  try {
    const comparisons = parseFilter(text)
    const conditions = comparisons.map((part) =>
      conditionSql({ statement, relation, alias: row }, part),
    )
    return {
      columns: comparisons.map(({ field }) => field.column),
      row,
      sql: ['true', ...conditions].join(' and '),
      params: statement.params.slice(1),
    }
  } catch (cause) {
    if (!(cause instanceof RestError)) throw cause
    throw new BadFilter(`The filter "${text}" can't be used: ${cause.message}`, { cause })
  }
}
