import { useState } from 'react'
import { SampleSuite } from '#core/ui/gallery/SampleSuite.tsx'
import { Specimen } from '#core/ui/gallery/Specimen.tsx'
import { type Comment, threadsOf } from './comments.ts'
import { Discussion } from './Discussion.tsx'
import { personColor } from './personColor.ts'
import type { Present } from './presence.ts'
import { ViewerAvatarStack } from './ViewerAvatarStack.tsx'

const marit = '5b1f2c7e-0000-4000-8000-000000000001'
const jonas = '5b1f2c7e-0000-4000-8000-000000000002'
const ago = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString()
const sample = (id: string, authorId: string, text: string, more: Partial<Comment> = {}) => ({
  id,
  authorId,
  text,
  parentId: null,
  isResolved: false,
  createdAt: ago(130),
  ...more,
})

const first: Comment[] = [
  sample('a', jonas, 'The handover date on page 2 is a Sunday.\nMonday the 8th instead?', {
    page: 2,
  }),
  sample('b', marit, 'Yes, I have told the client.', { parentId: 'a', createdAt: ago(95) }),
  sample('c', marit, 'Who signs for the subcontractor?', { createdAt: ago(12) }),
  sample('d', jonas, 'Wrong logo on the cover.', { isResolved: true }),
]

/** Comments that are kept as long as the page is open. */
function SampleDiscussion() {
  const [comments, setComments] = useState(first)
  const list = {
    comments,
    ...threadsOf(comments),
    isLoading: false,
    query: { data: comments, error: null, refetch: () => {} },
    addComment: async (text: string, parentId: string | null = null) => {
      const id = crypto.randomUUID()
      setComments([...comments, sample(id, marit, text, { parentId, createdAt: ago(0) })])
      return id
    },
    resolveComment: async (id: string, isResolved: boolean) =>
      setComments(comments.map((one) => (one.id === id ? { ...one, isResolved } : one))),
    deleteComment: async (id: string) =>
      setComments(comments.filter((one) => one.id !== id && one.parentId !== id)),
  }
  return <Discussion list={list} hint="Ask what is still open." className="h-110 w-105" />
}

const viewers = ['Jonas Haugen', 'Ingrid Moen', 'Ola Nordmann', 'Sara Lie'].map(
  (displayName, i): Present<{ isEditing: boolean; currentPage: number }> => ({
    userId: displayName,
    displayName,
    avatarUrl: null,
    joinedAt: i,
    color: personColor(displayName),
    isEditing: i === 0,
    currentPage: i + 1,
  }),
)

export default function TalkGallery() {
  return (
    <SampleSuite apps={[]} path="/">
      <Specimen title="What people say about a record">
        <SampleDiscussion />
      </Specimen>
      <Specimen title="Who else has it open">
        <ViewerAvatarStack viewers={viewers} max={3} />
        <ViewerAvatarStack viewers={viewers} size="sm" />
      </Specimen>
    </SampleSuite>
  )
}
