// @vitest-environment jsdom
import { QueryClientProvider } from '@tanstack/react-query'
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, expect, it } from 'vitest'
import { queryClient } from '#core/data/queries.ts'
import { type CommentList, threadsOf } from './comments.ts'
import { Discussion } from './Discussion.tsx'

// Both tests look for a single textbox, and `getByRole` throws if it finds two, so the first
// test's page has to be gone before the second begins.
afterEach(cleanup)

/**
 * An empty discussion whose draft is kept under the record's name. Its callbacks do nothing but
 * resolve, so sending always succeeds.
 */
const about = (record: string): CommentList => ({
  comments: [],
  ...threadsOf([]),
  isLoading: false,
  query: { data: [], error: null, refetch: () => {} },
  draftKey: record,
  addComment: async () => '',
  resolveComment: async () => {},
  deleteComment: async () => {},
})

it('keeps what is written about one record away from the next', () => {
  const shown = (record: string) => (
    <QueryClientProvider client={queryClient}>
      <Discussion list={about(record)} hint="" />
    </QueryClientProvider>
  )
  // Looked up anew each time: another record changes the composer's key, which replaces the
  // textarea, and a reference kept from before would point at the removed one.
  const field = () => screen.getByRole<HTMLTextAreaElement>('textbox')
  const { rerender } = render(shown('Ann’s review'))
  fireEvent.change(field(), { target: { value: 'Not for Ben' } })
  rerender(shown('Ben’s review'))
  expect(field().value).toBe('')
  // Going back mounts a third composer, which can know the words only from the draft stored under
  // this record's key.
  rerender(shown('Ann’s review'))
  expect(field().value).toBe('Not for Ben')
})

function OfferTalk() {
  // Clearing it changes the composer's key from “The offer net 30” to “The offer undefined”, so a
  // new composer mounts while the old one is still finishing its submit. The draft key stays the
  // same, so the sent words could come back through it.
  const [text, setText] = useState<string | undefined>('net 30')
  const passage = text === undefined ? undefined : { text, onClear: () => setText(undefined) }
  return (
    <QueryClientProvider client={queryClient}>
      <Discussion list={about('The offer')} hint="" passage={passage} />
    </QueryClientProvider>
  )
}

it('is ready for the next words once those about a passage are sent', async () => {
  render(<OfferTalk />)
  const field = () => screen.getByRole<HTMLTextAreaElement>('textbox')
  fireEvent.change(field(), { target: { value: 'Make it 14' } })
  fireEvent.keyDown(field(), { key: 'Enter', ctrlKey: true })
  // The quote vanishes once `addComment` has resolved and `onClear` has run, so from here on the
  // field is the new composer's.
  await waitFor(() => expect(screen.queryByText(/net 30/)).toBeNull())
  expect(field().value).toBe('')
})
