import { ChoosePageDialog } from './ChoosePageDialog.tsx'
import { type Page, withDescendants } from './pageTree.ts'
import { useJotwell } from './useJotwell.ts'

/** Puts a page below another one, as dragging it there does. */
export function MovePageDialog({ page, onClose }: { page: Page; onClose: () => void }) {
  const { pages, movePage } = useJotwell().tree
  const own = withDescendants(pages, [page.id])
  return (
    <ChoosePageDialog
      title={`Move “${page.title || 'Untitled'}” into…`}
      pages={pages.filter(
        ({ id, archived_at }) => !archived_at && id !== page.parent_id && !own.includes(id),
      )}
      onChoose={({ id }) => {
        onClose()
        void movePage(page.id, id, id)
      }}
      onClose={onClose}
    />
  )
}
