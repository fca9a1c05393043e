import { FileQuestionMark } from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { DeletedNotice } from '#core/live/DeletedNotice.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { useSlatewell } from '../parts/useSlatewell.ts'
import { useBoards } from '../records/boards.ts'
import { BoardScreen } from './BoardScreen.tsx'

const loading = <Skeleton className="size-full rounded-none" />

/** One board, also one that somebody has just deleted. */
export function BoardPage({ id }: { id: string }) {
  const { open } = useFrame()
  const { canEdit } = useSlatewell()
  const { query, boardOf, putBack } = useBoards()
  return (
    <QueryView
      query={{ ...query, data: query.data && [query.data] }}
      failure="The board could not be loaded."
      loading={loading}
    >
      {() => {
        const board = boardOf(id)
        if (!board) {
          return (
            <EmptyState
              icon={FileQuestionMark}
              title="This board isn’t here"
              description="It was deleted, or it belongs to another workspace."
              actionLabel="Go to the boards"
              onAction={() => open('boards')}
              className="m-auto"
            />
          )
        }
        return (
          <div className="flex h-full min-h-0 flex-col">
            {board.deleted_at && (
              <DeletedNotice
                noun="board"
                keptFor="a day"
                onPutBack={canEdit ? () => putBack(id) : undefined}
              />
            )}
            <BoardScreen board={board} />
          </div>
        )
      }}
    </QueryView>
  )
}
