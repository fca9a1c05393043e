// @vitest-environment jsdom
import { cleanup, fireEvent, render } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import type { EquityShortcutHandlers } from './equityShortcuts.ts'
import { useEquityShortcuts } from './useEquityShortcuts.ts'

afterEach(cleanup)

function Shell({ on, children }: { on: (...call: unknown[]) => void; children?: React.ReactNode }) {
  useEquityShortcuts(
    new Proxy({} as EquityShortcutHandlers, {
      get:
        (_, name) =>
        (...values: unknown[]) =>
          on(name, ...values),
    }),
  )
  return children
}

it.each([
  [{ key: '1' }, ['navigateTab', 'cap_table']],
  [{ key: 'n' }, ['openAddShareholder']],
  [{ key: 'N', shiftKey: true }, ['openAddShareholder']],
  [{ key: '?', shiftKey: true }, ['openShortcuts']],
  [{ key: 'n', ctrlKey: true }, undefined],
  [{ key: '0' }, undefined],
  [{ key: 'x' }, undefined],
])('%o calls %o', (press, call) => {
  const on = vi.fn()
  render(<Shell on={on} />)
  // False when the key's default action was suppressed.
  expect(fireEvent.keyDown(document.body, press)).toBe(call === undefined)
  expect(on.mock.calls).toEqual(call ? [call] : [])
})

it('leaves typing and open dialogs alone', () => {
  const on = vi.fn()
  const { getByRole, rerender } = render(
    <Shell on={on}>
      <input />
    </Shell>,
  )
  fireEvent.keyDown(getByRole('textbox'), { key: 'n' })
  rerender(
    <Shell on={on}>
      <div role="dialog" />
    </Shell>,
  )
  fireEvent.keyDown(document.body, { key: 'n' })
  expect(on).not.toHaveBeenCalled()
})
