/*
 * Shows the boards of the workspace as a searchable grid of cards and starts new ones. The list
 * from useBoards is narrowed by the search text and handed to QueryView, which is also given what
 * to show while loading, on failure and when empty. Each card gets its own commands, built by
 * commandsOf. Opening, creating and duplicating all end in open with a path of the form boards/id,
 * so a new board needs its id from createBoard first. Whether someone may edit decides if
 * creating, duplicating and deleting are offered.
 */
import { Copy, Link2, PencilRuler, Plus, SearchX, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { publicLink } from '#core/data/pageSettings.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { usePeople } from '#core/talk/usePeople.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { copyText } from '#core/ui/copyText.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useListState } from '#core/ui/keptInList.ts'
import { Page, Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { toast } from '#core/ui/toast.tsx'
import { matchesSearch } from '#lib/text.ts'
import { useSlatewell } from '../parts/useSlatewell.ts'
import { type Board, useBoards } from '../records/boards.ts'
import { startBoard } from '../templates/startBoard.ts'
import { BoardCard } from './BoardCard.tsx'
import { copyElements } from './copyElements.ts'
import { NewBoardDialog } from './NewBoardDialog.tsx'

/**
 * Shared by the loading skeletons and the loaded list, so both fall into the same columns. A
 * column is at least 15rem wide, but min(100%, …) lets it shrink where the page itself is
 * narrower, so that it doesn't overflow.
 */
const cards = 'grid grid-cols-[repeat(auto-fill,minmax(min(100%,15rem),1fr))] gap-3'

/** All boards of the workspace. */
export function BoardsHome() {
  const { open } = useFrame()
  const { canEdit, userId } = useSlatewell()
  const { boards, query, createBoard, deleteBoard } = useBoards()
  const [search, setSearch] = useListState('search', '')
  const [isNew, setNew] = useState(false)
  // Asked for the makers of all boards, not only of those found, so the request doesn't change
  // while someone types a search.
  const personOf = usePeople(boards.map(({ created_by }) => created_by))
  const shown = boards.filter(({ title }) => matchesSearch(search, [title]))

  // One command serves the shortcut, the button in the toolbar and the empty state, so its label
  // and its condition can't drift apart.
  const add: Command = {
    id: 'board.add',
    label: 'New board',
    icon: Plus,
    shortcut: '⌘N',
    available: canEdit,
    run: () => setNew(true),
  }
  useCommands([add])
  // Makes the new board first, because the copied rows need its id: "Plan" becomes "Plan (Copy)"
  // with the same background and sketchiness. createBoard stands before the try, so the message
  // below tells only of a copy that broke off.
  const duplicate = async (board: Board) => {
    const { title, background, is_sketchy } = board
    const id = await createBoard(`${title} (Copy)`, { background, is_sketchy })
    try {
      await copyElements(userId, board, id)
      // Reached only after copyElements has resolved. If copying fails, the new board stays in the
      // list with what had arrived, and nobody is led to it.
      open(`boards/${id}`)
    } catch (error) {
      toast.error('The board wasn’t copied whole', { description: (error as Error).message })
    }
  }
  // The id of the board is part of each command id, which keeps the commands of different cards
  // apart. Readers get the link alone. Duplicate and delete are added only for those who may edit.
  const commandsOf = (board: Board): Command[] => [
    {
      id: `board.link.${board.id}`,
      label: 'Copy link',
      icon: Link2,
      available: board.is_public && board.public_slug !== null,
      // The slug may be null by its type, so the command is available only when the board is
      // public and has one.
      run: () => copyText(publicLink(`/board/${board.public_slug}`), 'Link copied to clipboard'),
    },
    ...(canEdit
      ? [
          {
            id: `board.copy.${board.id}`,
            label: 'Duplicate',
            icon: Copy,
            run: () => duplicate(board),
          },
          {
            id: `board.delete.${board.id}`,
            label: 'Delete',
            icon: Trash2,
            destructive: true,
            run: () => deleteBoard(board),
          },
        ]
      : []),
  ]
  // query.data && shown keeps the data empty until the boards have loaded, so an unfinished query
  // isn't taken for a search without hits. In the empty state, boards.length tells the two cases
  // apart: boards exist but none match, or there are none yet.
  return (
    <Page>
      <Toolbar>
        <SearchField label="Search boards" value={search} onValueChange={setSearch} />
        {canEdit && <CommandButton command={add} variant="default" className="ml-auto" />}
      </Toolbar>
      <QueryView
        query={{ ...query, data: query.data && shown }}
        failure="The boards could not be loaded."
        loading={
          <div className={cards}>
            {[0, 1, 2, 3].map((i) => (
              <Skeleton key={i} className="h-52 rounded-xl" />
            ))}
          </div>
        }
        empty={
          boards.length > 0 ? (
            <EmptyState icon={SearchX} title="No boards found" />
          ) : (
            <EmptyState
              isSecondOffer
              icon={PencilRuler}
              title="No boards yet"
              description={
                canEdit
                  ? 'Think together on one: notes, drawings and diagrams, as large as you need.'
                  : 'Boards that colleagues make will stand here.'
              }
              command={canEdit && add}
            />
          )
        }
      >
        {(rows) => (
          <ul className={cards}>
            {rows.map((board) => (
              <li key={board.id}>
                <BoardCard
                  board={board}
                  madeBy={board.created_by === userId ? 'You' : personOf(board.created_by).name}
                  onOpen={() => open(`boards/${board.id}`)}
                  commands={commandsOf(board)}
                />
              </li>
            ))}
          </ul>
        )}
      </QueryView>
      <NewBoardDialog
        open={isNew}
        onOpenChange={setNew}
        onCreateBlank={async () => open(`boards/${await createBoard('')}`)}
        onCreateFromTemplate={async (template, title) => {
          // The board must exist before the template is put on it, since startBoard takes its id.
          // It bears the title of the template, where a blank one is created with an empty title.
          const id = await createBoard(title)
          startBoard(userId, id, template)
          open(`boards/${id}`)
        }}
      />
    </Page>
  )
}
