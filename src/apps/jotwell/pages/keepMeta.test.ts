import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { BackendError } from '#core/data/errors.ts'
import { keepMeta, type MetaState } from './keepMeta.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function open() {
  const tree = {
    updatePage: vi.fn(async (_id: string, _changes: object) => ({
      error: null as BackendError | null,
    })),
    updatePageLocal: vi.fn(),
    setActivelyEditing: vi.fn(),
    clearActiveEditing: vi.fn(),
    readLines: vi.fn(async () => ({ title: 'Plan', description: null as string | null })),
  }
  const gaveWay = vi.fn()
  const states: MetaState[] = []
  const keeper = keepMeta(
    'p',
    { title: 'Plan', description: '' },
    tree,
    (state) => states.push(state),
    gaveWay,
  )
  const sent = () => tree.updatePage.mock.calls.map(([, changes]) => changes)
  const statuses = () => states.map(({ metaSaveStatus }) => metaSaveStatus)
  return { tree, keeper, sent, statuses, gaveWay, last: () => states.at(-1) }
}

it('saves a field once typing pauses, alone, and tells how that went', async () => {
  const { keeper, sent, statuses, tree } = open()
  keeper.change('title', 'Plans')
  await vi.advanceTimersByTimeAsync(400)
  keeper.change('title', '')
  expect(tree.updatePageLocal).toHaveBeenLastCalledWith('p', { title: 'Untitled' })
  await vi.advanceTimersByTimeAsync(2500)
  expect(sent()).toEqual([{ title: 'Untitled' }])
  expect(statuses()).toEqual(['dirty', 'dirty', 'saving', 'saved', 'idle'])
  // The stored name of an empty title doesn't fill the empty field.
  keeper.receive({ title: 'Untitled', description: '' })
  expect(statuses()).toHaveLength(5)
})

it('keeps what is typed during a save, and takes over what others write only afterwards', async () => {
  const { keeper, sent, tree, last } = open()
  tree.updatePage.mockImplementation(async () => {
    await new Promise((done) => setTimeout(done, 1000))
    return { error: null }
  })
  keeper.change('title', 'One')
  await vi.advanceTimersByTimeAsync(700)
  keeper.change('title', 'One two')
  keeper.receive({ title: 'Other', description: '' })
  await vi.advanceTimersByTimeAsync(900)
  expect(last()).toMatchObject({ title: 'One two' })
  await vi.advanceTimersByTimeAsync(5000)
  expect(sent()).toEqual([{ title: 'One' }, { title: 'One two' }])
  keeper.receive({ title: 'Other', description: 'New' })
  expect(last()).toMatchObject({ title: 'Other', description: 'New' })
})

it('tries a failed save again with the typed text, and stores what is left on leaving', async () => {
  const { keeper, sent, tree, last } = open()
  tree.updatePage.mockResolvedValueOnce({ error: new BackendError('network', 'Offline') })
  keeper.change('description', 'Typed')
  await vi.advanceTimersByTimeAsync(600)
  expect(last()).toMatchObject({ description: 'Typed', metaSaveStatus: 'error' })
  await vi.advanceTimersByTimeAsync(2000)
  expect(sent()).toEqual([{ description: 'Typed' }, { description: 'Typed' }])
  keeper.change('title', 'Last words')
  keeper.leave()
  expect(sent().at(-1)).toEqual({ title: 'Last words' })
})

it('gives way to what a colleague wrote while there was no connection, and to nobody else', async () => {
  const { keeper, sent, tree, last, gaveWay } = open()
  const offline = { error: new BackendError('network', 'Offline') }
  tree.updatePage.mockResolvedValueOnce(offline).mockResolvedValueOnce(offline)
  keeper.change('title', 'Plan A')
  await vi.advanceTimersByTimeAsync(600)
  // Its first half had arrived, though no answer came back.
  tree.readLines.mockResolvedValueOnce({ title: 'Plan A', description: null })
  keeper.change('title', 'Plan ABC')
  await vi.advanceTimersByTimeAsync(600)
  tree.readLines.mockResolvedValueOnce({ title: 'Roof', description: null })
  await vi.advanceTimersByTimeAsync(10_000)
  expect(sent()).toEqual([{ title: 'Plan A' }, { title: 'Plan ABC' }])
  expect(gaveWay.mock.calls).toEqual([['title', 'Plan ABC']])
  expect(last()).toMatchObject({ title: 'Roof', metaSaveStatus: 'idle' })
  keeper.change('title', 'Plan ABC')
  await vi.advanceTimersByTimeAsync(600)
  expect(sent().slice(2)).toEqual([{ title: 'Plan ABC' }])
})
