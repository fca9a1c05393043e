// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react'
import { expect, it } from 'vitest'
import { leaveOut, offerUndo, recordStep, useUndoKey } from './offerUndo.ts'
import { useUndoHistory } from './useUndoHistory.ts'

/**
 * Has a `redo`, so that a step taken back moves over to the redo stack instead of vanishing.
 */
const entry = (undo: () => unknown = () => {}) => ({
  type: 'cells' as const,
  description: 'Edit',
  undo,
  redo: () => {},
})

it('keeps the newest steps, runs one at a time, and holds on to one that fails', async () => {
  const { result } = renderHook(() => useUndoHistory<'cells'>())
  act(() => {
    // One more than the default limit of 50, so the oldest step drops out.
    for (let n = 0; n < 51; n += 1) result.current.pushAction(entry())
  })
  expect(result.current.undoCount).toBe(50)

  let finish = () => {}
  act(() => {
    // Pushed onto a full stack, this leaves the count at 50. Its undo stays pending until `finish`
    // is called, which keeps the history running meanwhile.
    result.current.pushAction(entry(() => new Promise<void>((resolve) => (finish = resolve))))
  })
  let first: Promise<unknown> | undefined
  act(() => {
    first = result.current.undo()
    // Finds a step running and answers undefined, so this call takes nothing back.
    void result.current.undo()
  })
  expect([result.current.isUndoing, result.current.canUndo]).toEqual([true, false])
  await act(async () => {
    finish()
    await first
  })
  // One step of the 50 went across, not two.
  expect([result.current.undoCount, result.current.redoCount]).toEqual([49, 1])

  act(() => {
    result.current.pushAction(entry(() => Promise.reject(new Error('refused'))))
  })
  // A new step empties the redo stack, as what was taken back no longer follows from what is
  // there.
  expect(result.current.redoCount).toBe(0)
  await act(() => expect(result.current.undo()).rejects.toThrow('refused'))
  // The 49 and the one just pushed: a step moves only after its undo succeeded, so the refused one
  // can be tried again.
  expect([result.current.undoCount, result.current.redoCount]).toEqual([50, 0])
})

it('takes back by keyboard what was done last in lists, and does it again', async () => {
  renderHook(() => useUndoKey())
  const done: string[] = []
  let isOnScreen = true
  /** One change of a list, as a screen makes it. */
  const change = (name: string, fields = name) => {
    done.push(name)
    const step = {
      stored: Promise.resolve(),
      undo: async () => void done.splice(done.indexOf(name), 1),
      redo: async () => void done.push(name),
    }
    const values = Object.fromEntries(fields.split(' ').map((field) => [field, name]))
    recordStep({ changed: new Map([['row', values]]) }, step, name, () => isOnScreen)
    return step
  }
  const press = async (init: KeyboardEventInit, target: EventTarget = window) => {
    target.dispatchEvent(new KeyboardEvent('keydown', { ctrlKey: true, bubbles: true, ...init }))
    // Steps are told apart by what happens between them.
    await new Promise((next) => setTimeout(next))
  }
  const rest = () => new Promise((next) => setTimeout(next))

  const deletion = change('delete')
  offerUndo('Deleted “Roof”', deletion.undo)
  await rest()
  change('tick')
  await rest()
  // Done but not recorded, so the next press takes back the tick before it and the import stays to
  // the end.
  leaveOut(() => change('import'))
  await press({ key: 'z' })
  expect(done).toEqual(['delete', 'import'])
  await press({ key: 'z' })
  expect(done).toEqual(['import'])
  // Shift and Z, or Y alone, do a step again. The deletion was taken back last, so it returns
  // first.
  await press({ key: 'Z', shiftKey: true })
  await press({ key: 'y' })
  expect(done).toEqual(['import', 'delete', 'tick'])

  // What one press changes goes together, and so does what somebody types without a long pause.
  change('move')
  change('renumber')
  await rest()
  change('N', 'title')
  await rest()
  change('New', 'title')
  await rest()
  await press({ key: 'z' })
  // Both titles went with one press, though a rest lay between them: they wrote the same field of
  // the same row.
  expect(done).toEqual(['import', 'delete', 'tick', 'move', 'renumber'])
  await press({ key: 'z' })
  // These two were made without a rest between them, so they go as one step.
  expect(done).toEqual(['import', 'delete', 'tick'])

  // Two moves are two steps, however soon one follows the other.
  change('there', 'x y')
  await rest()
  change('and back', 'x y')
  await rest()
  await press({ key: 'z' })
  expect(done).toEqual(['import', 'delete', 'tick', 'there'])
  await press({ key: 'z' })

  // A text has an undo of its own, and nobody changes what they don't see.
  const field = document.body.appendChild(document.createElement('input'))
  // The event bubbles from the input up to the window, so the listener does hear it and has to
  // leave it alone.
  await press({ key: 'z' }, field)
  isOnScreen = false
  await press({ key: 'z' })
  // The tick is still there to be taken back, so the list would be shorter if either press had
  // been followed.
  expect(done).toEqual(['import', 'delete', 'tick'])
})
