import type { ReactNode } from 'react'
import type { OpenGroup } from './OpenRows.tsx'

/** Puts rows under the words of a table, in its order; those that it doesn't know stand last. */
export const groupsBy =
  <Row, Word>(
    table: Readonly<Record<string, Word>>,
    key: keyof Row & string,
    heading: (word: Word, rows: readonly Row[]) => ReactNode,
  ) =>
  (rows: readonly Row[]): OpenGroup<Row>[] => {
    const own = Map.groupBy(rows, (row) => String(row[key]))
    const known = Object.entries(table).map(([value, word]) => {
      const members = own.get(value) ?? []
      return { key: value, heading: heading(word, members), rows: members }
    })
    return [...known, { key: '', rows: rows.filter((row) => !(String(row[key]) in table)) }]
  }
