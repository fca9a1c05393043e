/*
 * Checks how joinChanges groups history entries into acts, comparing the ids in each group. The
 * entries are listed newest first, one second apart, and the callback gives back the bare event
 * name, so record, event and details are what the cases vary.
 */
import { expect, it } from 'vitest'
import { type HistoryEntry, joinChanges } from './history.ts'

/**
 * A higher id is an earlier moment: id 1 falls on 09:00:59 and id 3 on 09:00:57.
 */
const entry = (id: number, record: string, event: string, details = {}, second = 60 - id) =>
  ({
    id,
    record_id: record,
    event,
    details,
    actor_id: 'ann',
    created_at: `2027-01-02T09:00:${String(second).padStart(2, '0')}Z`,
  }) as HistoryEntry
const ids = (entries: HistoryEntry[]) =>
  joinChanges(entries, ({ event }) => event).map((act) => act.map(({ id }) => id))

it('tells an import in one line, and what was said about each record by itself', () => {
  expect(ids([1, 2, 3].map((id) => entry(id, `deed ${id}`, 'created')))).toEqual([[1, 2, 3]])
  expect(ids([entry(1, 'a', 'signed', { message: 'At last' }), entry(2, 'b', 'signed')])).toEqual([
    [1],
    [2],
  ])
  expect(ids([entry(1, 'a', 'created'), entry(2, 'b', 'deleted')])).toEqual([[1], [2]])
})

it('joins changes of one record, and not those of two', () => {
  const changed = { changes: { title: { from: 'a', to: 'b' } } }
  expect(
    ids([
      entry(1, 'a', 'changed', changed),
      entry(2, 'a', 'changed', changed),
      entry(3, 'b', 'changed', changed),
    ]),
  ).toEqual([[1, 2], [3]])
})
