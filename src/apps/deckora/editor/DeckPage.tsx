/*
 * Finds the deck for an id and opens the editor on it, or says that it isn't here. A deck that is
 * marked as deleted still opens, under a notice from which editors can put it back.
 */
import { FileQuestionMark } from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { DeletedNotice } from '#core/live/DeletedNotice.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { useDeckora } from '../parts/useDeckora.ts'
import { useDecks } from '../records/decks.ts'
import { DeckEditor } from './DeckEditor.tsx'

/**
 * One element for all renders, as it depends on nothing.
 */
const loading = <Skeleton className="size-full rounded-none" />

/** One deck, also one that somebody has just deleted. */
export function DeckPage({ id }: { id: string }) {
  const { open } = useFrame()
  const { canEdit } = useDeckora()
  const { query, deckOf, putBack } = useDecks()
  return (
    <QueryView
      query={{ ...query, data: query.data && [query.data] }}
      failure="The presentation could not be loaded."
      loading={loading}
    >
      {() => {
        // Looked up inside the view's function, once there is data, so that a deck still loading
        // isn't taken for a missing one.
        const deck = deckOf(id)
        if (!deck) {
          return (
            <EmptyState
              icon={FileQuestionMark}
              title="This presentation isn’t here"
              description="It was deleted, or it belongs to another workspace."
              actionLabel="Go to the presentations"
              onAction={() => open('decks')}
              className="m-auto"
            />
          )
        }
        // The notice stands above the editor without replacing it; readers see it without the way
        // to put the deck back.
        return (
          <div className="flex h-full min-h-0 flex-col">
            {deck.deleted_at && (
              <DeletedNotice
                noun="presentation"
                keptFor="a day"
                onPutBack={canEdit ? () => putBack(id) : undefined}
              />
            )}
            <DeckEditor deck={deck} />
          </div>
        )
      }}
    </QueryView>
  )
}
