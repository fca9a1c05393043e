// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest'
import { toast } from '#core/ui/toast.tsx'
import { changeMany } from './changeMany.ts'

vi.mock('#core/ui/toast.tsx', () => ({
  toast: { success: vi.fn(), warning: vi.fn(), error: vi.fn() },
}))
beforeEach(() => vi.clearAllMocks())

const rows = Array.from({ length: 500 }, (_, i) => ({ id: `row-${i}`, name: `Ada ${i}` }))
const inUse = { code: 'P0001', message: 'A signed contract stands on this.' }

/** Like the database: a statement that meets a refused row changes nothing, and hidden rows aren't there. */
function table({ refused = [] as string[], hidden = [] as string[], failsFrom = Infinity }) {
  const requests: string[][] = []
  const ask = async (ids: string[]) => {
    requests.push(ids)
    if (requests.length >= failsFrom) throw new TypeError('Failed to fetch')
    if (ids.some((id) => refused.includes(id))) return { data: null, error: inUse }
    return { data: ids.filter((id) => !hidden.includes(id)).map((id) => ({ id })), error: null }
  }
  return { ask, requests }
}
const remove = (ask: ReturnType<typeof table>['ask'], items = rows) =>
  changeMany({ items, ask, noun: 'file', done: 'deleted', nameOf: ({ name }) => name, changes: [] })

it('does all but those that are refused, and tells of everything at once', async () => {
  const { ask, requests } = table({ refused: ['row-77'], hidden: ['row-3', 'row-4'] })
  const done = await remove(ask)
  expect(rows.filter((row) => !done.includes(row)).map(({ id }) => id)).toEqual([
    'row-3',
    'row-4',
    'row-77',
  ])
  expect(requests.length).toBeLessThan(30)
  expect(toast.warning).toHaveBeenCalledExactlyOnceWith('497 files deleted, 3 not', {
    description:
      '“Ada 3” and “Ada 4”: You may not change this, or it no longer exists. “Ada 77”: A signed contract stands on this.',
  })
  expect([toast.success, toast.error].flatMap((show) => vi.mocked(show).mock.calls)).toEqual([])
})

it('asks no further once the backend can’t be reached', async () => {
  const { ask, requests } = table({ failsFrom: 3 })
  expect(await remove(ask)).toHaveLength(100)
  expect(requests).toHaveLength(3)
  expect(toast.warning).toHaveBeenCalledExactlyOnceWith('100 files deleted, 400 not', {
    description: expect.stringMatching(
      /^“Ada 100”, “Ada 101”, “Ada 102”, and 397 others: Can't reach/,
    ),
  })
})

it('fails where nothing was done, with the reason alone', async () => {
  await expect(remove(table({ refused: ['row-0'] }).ask, rows.slice(0, 1))).rejects.toThrow(
    inUse.message,
  )
  await vi.waitFor(() =>
    expect(toast.error).toHaveBeenCalledExactlyOnceWith('File not deleted', {
      description: inUse.message,
    }),
  )
  expect(toast.warning).not.toHaveBeenCalled()

  // What a form has shown in its place is told again the next time.
  const again = () => remove(table({ hidden: ['row-0'] }).ask, rows.slice(0, 1))
  await again().catch((error) => {
    error.isShown = true
  })
  await expect(again()).rejects.toMatchObject({ isShown: false })
})
