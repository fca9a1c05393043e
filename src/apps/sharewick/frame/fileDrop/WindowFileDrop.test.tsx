// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { toast } from '#core/ui/toast.tsx'
import { useImportTarget } from './importTarget.ts'
import { WindowFileDrop } from './WindowFileDrop.tsx'

const imported = vi.fn()
const said = vi.spyOn(toast, 'success').mockReturnValue('')
beforeEach(() => vi.clearAllMocks())
afterEach(cleanup)

function ImportFlow() {
  useImportTarget(imported)
  return null
}

const kept = vi.fn()
function Room() {
  useImportTarget(kept, true)
  return null
}

const files = ['a.csv', 'b.csv', 'c.csv'].map((name) => new File(['x'], name))
const dragged = { types: ['Files'], files }

it('lets a screen that keeps files take them first', () => {
  const { rerender } = render(
    <>
      <Room />
      <ImportFlow />
      <WindowFileDrop isBlocked={false} />
    </>,
  )
  fireEvent.drop(document.body, { dataTransfer: dragged })
  rerender(
    <>
      {null}
      <ImportFlow />
      <WindowFileDrop isBlocked={false} />
    </>,
  )
  fireEvent.drop(document.body, { dataTransfer: dragged })
  expect([kept.mock.calls.length, imported.mock.calls.length]).toEqual([1, 1])
})

it('hands dropped and pasted files to the import, once there is one', () => {
  const { rerender } = render(<WindowFileDrop isBlocked={false} />)
  expect(fireEvent.drop(document.body, { dataTransfer: dragged })).toBe(true)
  expect(imported).not.toHaveBeenCalled()

  const withFlow = (isBlocked: boolean) => (
    <>
      <ImportFlow />
      <WindowFileDrop isBlocked={isBlocked} />
      <input />
      <div role="dialog">
        <p>Inside</p>
      </div>
    </>
  )
  rerender(withFlow(false))
  fireEvent.dragOver(document.body, { dataTransfer: { types: ['text/plain'] } })
  expect(screen.queryByText('Drop to import')).toBeNull()
  fireEvent.dragOver(document.body, { dataTransfer: dragged })
  expect(screen.getByText('Drop to import')).toBeTruthy()
  fireEvent.drop(document.body, { dataTransfer: dragged })
  fireEvent.paste(document.body, { clipboardData: { files: files.slice(0, 1) } })
  expect(imported.mock.calls).toEqual([[files], [files.slice(0, 1)]])
  expect(said.mock.calls.flat()).toEqual(['Importing 3 files…', 'Importing pasted file…'])

  // Typing, dialogs and a paste without files keep their own behaviour.
  fireEvent.drop(screen.getByRole('textbox'), { dataTransfer: dragged })
  fireEvent.drop(screen.getByText('Inside'), { dataTransfer: dragged })
  fireEvent.paste(document.body, { clipboardData: { files: [] } })
  act(() => rerender(withFlow(true)))
  fireEvent.drop(document.body, { dataTransfer: dragged })
  expect(imported).toHaveBeenCalledTimes(2)
})
