// @vitest-environment jsdom
import { act, fireEvent, render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { CommentComposer } from './CommentComposer.tsx'

it('keeps what is written while the comment before is on its way', async () => {
  // Replaced at each submit by the function that resolves that comment's promise, so the test
  // decides when sending ends.
  let arrive = () => {}
  render(<CommentComposer onSubmit={() => new Promise<void>((done) => (arrive = done))} />)
  const field = screen.getByRole<HTMLTextAreaElement>('textbox')
  const write = (value: string) => fireEvent.change(field, { target: { value } })
  const send = () => fireEvent.keyDown(field, { key: 'Enter', ctrlKey: true })
  // Sending “First” takes just that prefix away: “First And more” leaves “And more”, “And the
  // crane” lacks the prefix and stays whole, and an untouched “First” leaves nothing.
  for (const [next, left] of [
    ['And the crane', 'And the crane'],
    ['First And more', 'And more'],
    ['First', ''],
  ] as const) {
    write('First')
    send()
    write(next)
    await act(async () => arrive())
    expect(field.value).toBe(left)
  }
})
