// @vitest-environment jsdom
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { InlineEdit } from './InlineEdit.tsx'

// Takes down what a test drew, or the next one would find two buttons by role.
afterEach(cleanup)

function Title() {
  const [title, setTitle] = useState('Untitled')
  return <InlineEdit label="Title" value={title} onChange={setTitle} selectAllOnFocus startsOpen />
}

it('is written at once in what is new, and keeps the keyboard where it was', async () => {
  const user = userEvent.setup()
  render(<Title />)
  // The whole text is selected on opening, so typing replaces 'Untitled' instead of adding to it.
  await user.keyboard('Guests{Enter}')
  const title = screen.getByRole('button', { name: 'Title: Guests' })
  expect(document.activeElement).toBe(title)
  // Enter on the focused button opens the field again, and Escape drops 'Nobody'.
  await user.keyboard('{Enter}Nobody{Escape}')
  expect(document.activeElement?.textContent).toBe('Guests')
})

it('leaves what a colleague wrote meanwhile, where nothing was typed', async () => {
  const user = userEvent.setup()
  const change = vi.fn()
  const title = (value: string) => (
    <InlineEdit label="Title" value={value} onChange={change} startsOpen />
  )
  const { rerender } = render(title('Untitled'))
  // The draft still says 'Untitled'. Leaving compares it with the text at opening, not with the
  // new value, and so reports no change.
  rerender(title('Guests in May'))
  await user.tab()
  expect(change).not.toHaveBeenCalled()
  expect(screen.getByRole('button').textContent).toBe('Guests in May')
})
