// @vitest-environment jsdom
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, it, vi } from 'vitest'
import type { Question } from './asides.ts'
import type { Unstored } from './KeptNotices.tsx'
import { SyncChip } from './SyncChip.tsx'

afterEach(cleanup)

const question: Question = {
  changeId: 'c',
  rowId: 'r',
  name: 'Roof',
  fields: [{ field: 'title', own: 'Roof north', theirs: 'Roof south' }],
  isDeleted: false,
}

it('lets somebody write on when a question comes up, and takes no key of theirs for an answer', async () => {
  const user = userEvent.setup()
  const answer = vi.fn()
  const listOf = (questions: readonly Question[]) => {
    // The cast lets a partial list pass as a whole one. `failure` is left out, so the chip counts
    // the list as not failed.
    const list = { questions, refusals: [], waitingCount: 0, answer } as unknown as Unstored
    return [{ field: 'deal', list: { ...list, waitingCount: 0 } }]
  }
  const screenWith = (questions: readonly Question[]) => (
    <>
      <textarea aria-label="Notes" />
      <SyncChip lists={listOf(questions)} />
    </>
  )
  const { rerender } = render(screenWith([]))
  const notes = screen.getByRole<HTMLTextAreaElement>('textbox')
  await user.type(notes, 'They want')
  // The count of questions goes from 0 to 1 while the textarea has the focus, so the chip's effect
  // only starts listening for `focusout`.
  rerender(screenWith([question]))
  await user.keyboard(' red tiles')
  expect(notes.value).toBe('They want red tiles')
  expect(screen.queryByText(/Roof south/)).toBeNull()

  await user.tab({ shift: true })
  // Leaving the field opens the popover from a timeout, not at once, so the text has to be
  // awaited.
  await screen.findByText(/Roof south/)
  // A space presses whichever button has the focus, so this would give an answer if the popover
  // had taken the focus on opening.
  await user.keyboard(' ')
  expect(answer).not.toHaveBeenCalled()
  await user.click(screen.getByRole('button', { name: 'Keep mine: Roof' }))
  expect(answer).toHaveBeenCalledExactlyOnceWith([question], true)
})
