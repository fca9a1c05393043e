import {
  Archive,
  ArrowDown,
  ArrowUp,
  FolderInput,
  Lock,
  Star,
  StarOff,
  Trash2,
  Users,
} from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { type Page, pathTo, siblingsIn, spaceOf, withDescendants } from './pageTree.ts'
import { useJotwell } from './useJotwell.ts'

interface PageMenuItemsProps {
  page: Page
  /** Asks for the page that this one goes below, with a `MovePageDialog`: the menu is gone by then. */
  onMove: () => void
}

/** What can be done to a page, wherever it is listed. */
export function PageMenuItems({ page, onMove }: PageMenuItemsProps) {
  const { tree, open } = useJotwell()
  const { detail } = useFrame()
  const { user } = useAuth()
  const { pages, movePage } = tree
  const { id } = page
  const siblings = siblingsIn(pages, page.parent_id, spaceOf(page))
  const at = siblings.findIndex((sibling) => sibling.id === id)
  const [before, after] = [siblings[at - 1], siblings[at + 1]]
  const isPrivate = spaceOf(pathTo(pages, id)[0] ?? page) === 'private'
  /** The open page may go with this one. */
  const leave = () => {
    if (withDescendants(pages, [id]).includes(detail)) open('')
  }
  return (
    <>
      <MenuItem
        icon={page.is_favorite ? StarOff : Star}
        onClick={() => void tree.toggleFavorite(id)}
      >
        {page.is_favorite ? 'Remove from favorites' : 'Add to favorites'}
      </MenuItem>
      <MenuSeparator />
      <MenuItem
        icon={ArrowUp}
        disabled={at < 1}
        onClick={() => before && void movePage(id, before.id)}
      >
        Move up
      </MenuItem>
      <MenuItem
        icon={ArrowDown}
        disabled={at < 0 || !after}
        onClick={() => after && void movePage(id, after.id)}
      >
        Move down
      </MenuItem>
      <MenuItem icon={FolderInput} onClick={onMove}>
        Move into…
      </MenuItem>
      {isPrivate ? (
        <MenuItem icon={Users} onClick={() => void tree.movePageToSpace(id, 'workspace')}>
          Move to workspace
        </MenuItem>
      ) : (
        <MenuItem
          icon={Lock}
          // A page that someone else made is theirs to take out of sight.
          disabled={page.created_by !== user?.id}
          onClick={() => void tree.movePageToSpace(id, 'private')}
        >
          Make private
        </MenuItem>
      )}
      <MenuSeparator />
      <MenuItem
        icon={Archive}
        onClick={() => {
          leave()
          void tree.archivePage(id)
        }}
      >
        Archive
      </MenuItem>
      <MenuItem
        icon={Trash2}
        destructive
        onClick={() => {
          leave()
          void tree.deletePage(id)
        }}
      >
        Move to trash
      </MenuItem>
    </>
  )
}
