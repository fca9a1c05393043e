import { useMemo } from 'react'
import { scopeOf } from '#core/live/openLists.ts'
import { sampleScope } from '#core/live/sampleRows.ts'
import { keptEntries } from '#core/registers/keptEntries.ts'
import type { Entry, RegisterRecords } from '#core/registers/register.ts'
import { userOnDevice } from '#core/session/userOnDevice.ts'
import { useFundraiseState } from './fundraise.ts'
import { roundRows } from './rows.ts'

/** The samples of every kind, each in the folder that shows them: `samples.ts` gives them by their kinds. */
const sampleFiles = import.meta.glob<Record<string, readonly object[]>>('../*/samples.ts', {
  eager: true,
  import: 'default',
})
const samples = Object.fromEntries(
  Object.values(sampleFiles)
    .flatMap((kinds) => Object.entries(kinds))
    .map(([kind, entries]) => [
      kind,
      // In the order in which they are written.
      entries.map((one, i) => ({
        created_at: new Date(2027, 0, 1, 0, 0, i).toISOString(),
        ...one,
      })),
    ]),
)

/** All small lists of the app, in one table. */
export const entries = keptEntries('capitra_entries', {
  texts: ['notes', 'content', 'summary', 'description', 'body'],
  samples,
})

/** A list of the company, the same in all its rounds: its board, its competitors. */
export const companyEntries = <Row extends Entry>(kind: string) => entries.of<Row>(kind)

/** A list of one round, such as its expenses: the next one begins empty. */
export function roundEntries<Row extends Entry>(
  kind: string,
): RegisterRecords<Row & { round_id: string; created_by: string | null; created_at: string }> {
  type Held = Row & { round_id: string; created_by: string | null; created_at: string }
  const records = entries.of<Held>(kind)
  return {
    ...records,
    scope: 'round_id',
    useList(roundId) {
      const { scopeId, isSample } = useFundraiseState()
      const list = records.useList(scopeId)
      const rows = useMemo(
        () => (isSample ? list.rows : list.rows.filter((row) => row.round_id === roundId)),
        [list.rows, isSample, roundId],
      )
      return { ...list, rows, query: { ...list.query, data: list.query.data && rows } }
    },
    add(values: { round_id: string }) {
      const workspace = scopeOf(roundRows, userOnDevice()?.id ?? '', values.round_id)
      return records.add({ workspace_id: workspace ?? sampleScope, ...values } as never)
    },
  }
}

/** The entries of a list for the round in front, or for the company. */
export function useEntryRows<Row extends Entry>(records: RegisterRecords<Row>): readonly Row[] {
  const { scopeId, activeRound } = useFundraiseState()
  return records.useList(records.scope === 'round_id' ? activeRound.id : scopeId).rows
}
