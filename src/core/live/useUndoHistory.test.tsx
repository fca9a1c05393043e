// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react'
import { expect, it } from 'vitest'
import { useUndoHistory } from './useUndoHistory.ts'

const entry = (undo: () => unknown = () => {}) => ({
  type: 'cells' as const,
  description: 'Edit',
  undo,
  redo: () => {},
})

it('keeps the newest steps, runs one at a time, and holds on to one that fails', async () => {
  const { result } = renderHook(() => useUndoHistory<'cells'>())
  act(() => {
    for (let n = 0; n < 51; n += 1) result.current.pushAction(entry())
  })
  expect(result.current.undoCount).toBe(50)

  let finish = () => {}
  act(() => {
    result.current.pushAction(entry(() => new Promise<void>((resolve) => (finish = resolve))))
  })
  let first: Promise<unknown> | undefined
  act(() => {
    first = result.current.undo()
    void result.current.undo()
  })
  expect([result.current.isUndoing, result.current.canUndo]).toEqual([true, false])
  await act(async () => {
    finish()
    await first
  })
  expect([result.current.undoCount, result.current.redoCount]).toEqual([49, 1])

  act(() => {
    result.current.pushAction(entry(() => Promise.reject(new Error('refused'))))
  })
  expect(result.current.redoCount).toBe(0)
  await act(() => expect(result.current.undo()).rejects.toThrow('refused'))
  expect([result.current.undoCount, result.current.redoCount]).toEqual([50, 0])
})
