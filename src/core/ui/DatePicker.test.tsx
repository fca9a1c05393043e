// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { DatePicker } from './DatePicker.tsx'

afterEach(cleanup)

it('saves a typed day once, when its field is left, and says what is no day', () => {
  const save = vi.fn()
  render(<DatePicker aria-label="Due" value="2027-01-04" onDone={save} />)
  const field = screen.getByRole('textbox', { name: 'Due' })
  const type = (text: string) => fireEvent.change(field, { target: { value: text } })
  // The parent's `value` never changes here, so the 5th comes only from the typed text; none of
  // the steps on the way may save.
  for (const text of ['5', '5.1.20', '5.1.202', '5.1.2027']) type(text)
  expect(save).not.toHaveBeenCalled()
  fireEvent.blur(field)
  expect(save.mock.calls).toEqual([['2027-01-05']])

  // February has no 31st, so leaving the field shows the mistake and the count stays at one.
  type('31.2.2027')
  fireEvent.blur(field)
  screen.getByText(/That is no date/)
  expect(save).toHaveBeenCalledTimes(1)
})
