/*
 * Checks that a change too big for one call is sent in parts, and that a lasting refusal midway
 * takes back the parts already stored. A spy stands in for the database client, and the rows of
 * its calls are compared in order.
 */
import { expect, it, vi } from 'vitest'
import { storeCells } from './storeCells.ts'

const { rpc } = vi.hoisted(() => ({ rpc: vi.fn() }))
vi.mock('#core/data/client.ts', () => ({ supabase: { rpc } }))

const store = (changed: Map<string, Record<string, unknown>>, before: typeof changed) =>
  storeCells('d', { id: crypto.randomUUID(), change: { changed }, before }, 'u', () => {})
/** The rows of each call, with their first cell. */
const sent = () =>
  rpc.mock.calls.map(([, { p_change }]) =>
    p_change.changed.flatMap(({ rows }: { rows: unknown[][] }) =>
      rows.map(([id, , cell]) => `${id}:${cell}`),
    ),
  )

it('takes back the parts of a wide paste that were stored before one was refused', async () => {
  // Two such rows hold 120,000 cells, more than the 100,000 of one call, so each row travels
  // alone.
  const row = (value: string) =>
    Object.fromEntries(Array.from({ length: 60_000 }, (_, n) => [n, value]))
  const rows = (value: string) => new Map(['a', 'b', 'c'].map((id) => [id, row(value)]))
  rpc.mockResolvedValue({ data: null, error: null })
  await store(rows('new'), rows('old'))
  expect(sent()).toEqual([['a:new'], ['b:new'], ['c:new']])

  rpc.mockClear()
  const gone = { code: '23503', message: 'A row was deleted meanwhile.' }
  rpc
    .mockResolvedValueOnce({ data: null, error: null })
    .mockResolvedValueOnce({ data: null, error: gone })
  await expect(store(rows('new'), rows('old'))).rejects.toThrow('A row was deleted')
  // Row a was stored and b refused, so a gets its old values back and c is never sent.
  expect(sent()).toEqual([['a:new'], ['b:new'], ['a:old']])
})
