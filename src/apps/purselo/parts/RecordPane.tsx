/*
 * Frames a single record in a side pane, with its name and edit button on top, the caller's
 * content in the middle and actions at the foot. The caller supplies what the buttons do, while
 * the shared deal flow state decides who sees them and closes the pane.
 */
import { Pencil, Trash2 } from 'lucide-react'
import type { ReactNode } from 'react'
import { SidePane } from '#core/frame/SidePane.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useDealFlowState } from '../records/dealFlow.ts'

interface RecordPaneProps {
  title: string
  subtitle: ReactNode
  onEdit: () => void
  /**
   * Runs straight from the press: the pane asks nothing first.
   */
  onDelete: () => void
  /** What people do most with such a record, at the foot. */
  actions: ReactNode
  /** Also for whoever may only read. */
  links?: ReactNode
  children: ReactNode
}

/** A deal, company, person or holding beside the view. */
export function RecordPane({
  title,
  subtitle,
  onEdit,
  onDelete,
  actions,
  links,
  children,
}: RecordPaneProps) {
  // Opening undefined is how the pane closes. Without the right to edit, the pencil, actions and
  // bin are gone, and the foot remains only if there are links.
  const { canEdit, open } = useDealFlowState()
  return (
    <SidePane
      label={title}
      onClose={() => open(undefined)}
      head={
        <>
          <div className="min-w-0 flex-1">
            <h2 className="truncate font-semibold">{title}</h2>
            <p className="truncate text-muted-foreground text-xs">{subtitle}</p>
          </div>
          {canEdit && <IconButton icon={Pencil} label="Edit" onClick={onEdit} />}
        </>
      }
      foot={
        (canEdit || links) && (
          <>
            {canEdit && actions}
            {links}
            {canEdit && (
              <IconButton
                icon={Trash2}
                size="icon-sm"
                label="Delete"
                className="ml-auto text-destructive"
                onClick={onDelete}
              />
            )}
          </>
        )
      }
    >
      {children}
    </SidePane>
  )
}
