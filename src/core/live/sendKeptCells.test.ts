// @vitest-environment jsdom
import { expect, it, vi } from 'vitest'

/**
 * vi.mock is lifted above the imports, so the spy it uses must be hoisted too.
 */
const sent = vi.hoisted(() => vi.fn())
vi.mock('./openLists.ts', () => ({ sendKept: sent }))

it('goes on with what version 1.0 had not stored, of this person alone', async () => {
  const { sendKeptCells } = await import('./sendKeptCells.ts')
  const keep = (key: string, value: unknown) => localStorage.setItem(key, JSON.stringify(value))
  keep('unsaved-cells/ann/notes/w', {
    added: [{ id: 'n', position: 3, data: { x: 'new' } }],
    cells: { r: { x: 'mine' } },
    before: { r: { x: 'old' } },
  })
  // The sheet form is a list of separate changes, each with its own id and an inverse that holds
  // the old cells.
  keep('unsaved-sheet/ann/sheet/w', [
    {
      id: 'c',
      change: { cells: { r: { y: 1 } }, positions: { r: 7 }, dropped: ['z'] },
      inverse: { cells: { r: { y: 0 } } },
    },
  ])
  keep('unsaved-cells/ben/notes/w', { cells: { r: { x: 'his' } } })
  sendKeptCells('ann')
  const kept = Object.keys(localStorage).sort()
  // The notes change gets a random id, so the expected key borrows that part from the key found.
  // Ben's entry has to stay as it was.
  expect(kept).toEqual([
    `kept-change/ann/database_rows/notes/${kept[0]!.split('/').at(-1)}`,
    'kept-change/ann/database_rows/sheet/c',
    'unsaved-cells/ben/notes/w',
  ])
  const [notes, sheet] = kept.map((key) => JSON.parse(localStorage.getItem(key)!))
  expect(notes).toMatchObject({
    change: { added: [{ id: 'n' }], changed: { r: { x: 'mine' } } },
    before: { r: { x: 'old' } },
  })
  // Position 7 has joined the cells of row r, and what is no row change, here dropped, has gone
  // under along.
  expect(sheet).toMatchObject({
    id: 'c',
    change: { changed: { r: { y: 1, position: 7 } }, along: { dropped: ['z'] } },
    before: { r: { y: 0 } },
  })
  expect(sent).toHaveBeenCalled()
})
