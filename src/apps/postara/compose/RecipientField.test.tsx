// @vitest-environment jsdom
import { cleanup, fireEvent, render } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { RecipientField } from './RecipientField.tsx'

// A field left over from an earlier case would make getByRole find several comboboxes and throw.
afterEach(cleanup)

/**
 * Both address and name contain “bo”, so the second case has an offer that it must not take.
 */
const known = { email: 'bob@x.example', name: 'Bob', count: 3, lastSeen: '' }

it.each([
  ['ann@x.example', [{ email: 'ann@x.example', name: '' }], ''],
  // Nobody is written to because they were offered, or left out because their address is unfinished.
  ['bo', undefined, 'bo'],
  ['ann@x', undefined, 'ann@x'],
])('knows whom “%s” means for whoever sends from the field', (typed, people, rest) => {
  const [onChange, onRest] = [vi.fn(), vi.fn()]
  const { getByRole } = render(
    <RecipientField
      label="To"
      people={[]}
      onChange={onChange}
      suggestions={[known]}
      onRest={onRest}
    />,
  )
  const field = getByRole('combobox')
  fireEvent.focus(field)
  fireEvent.change(field, { target: { value: typed } })
  // Ctrl is held, as in a press that also sends, so the field reads the text itself.
  fireEvent.keyDown(field, { key: 'Enter', ctrlKey: true })
  // Undefined stands for no call at all.
  expect(onChange.mock.lastCall?.[0]).toEqual(people)
  expect(onRest).toHaveBeenLastCalledWith(rest)
})
