/*
 * Shows the notes of a matter as a discussion in which editors write and authors may delete their
 * own notes. For a sample matter it shows an explanation instead.
 */
import { StickyNote } from 'lucide-react'
import { Discussion } from '#core/talk/Discussion.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { matterNotes } from '../records/notes.ts'
import { isSample } from '../records/sampled.ts'
import type { MatterTabProps } from './matterTabs.ts'

/** What colleagues note about a matter. It never leaves the house. */
export default function NotesTab({ matter }: MatterTabProps) {
  const { canEdit, userId } = useJuriva()
  const isMade = isSample(matter.id)
  // Has to run before the early return, as hooks may not be skipped between renders. A sample
  // matter therefore passes undefined in place of its id.
  const list = matterNotes.useComments(isMade ? undefined : matter.id)
  if (isMade) {
    return (
      <EmptyState
        icon={StickyNote}
        title="Notes begin with your own matters"
        description="What you write there stays among colleagues. “@Name” tells somebody."
      />
    )
  }
  return (
    <Discussion
      list={list}
      hint="Calls, thoughts, what to ask next. It stays among colleagues."
      placeholder="Write a note…"
      isTitled={false}
      canWrite={canEdit}
      mayDelete={({ authorId }) => authorId === userId}
      look={{ hasMentions: true }}
      className="mx-auto w-full max-w-3xl"
    />
  )
}
