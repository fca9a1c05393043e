import type { Editor } from '@tiptap/core'
import {
  Ellipsis,
  FileDown,
  FileUp,
  FolderUp,
  MessageSquare,
  Search,
  Share2,
  Star,
} from 'lucide-react'
import { Fragment, type ReactNode, useState, useSyncExternalStore } from 'react'
import { Link } from 'react-router'
import { messageOf } from '#core/data/errors.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import * as actions from '#core/richText/actions.ts'
import type { TextKeeper } from '#core/richText/keeping/keepText.ts'
import { UnsavedNote } from '#core/richText/keeping/UnsavedNote.tsx'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { toast } from '#core/ui/toast.tsx'
import { withPlainTables } from '../databases/tableAsText.ts'
import { PageShareDialog } from '../sharing/PageShareDialog.tsx'
import type { MetaSaveStatus } from './keepMeta.ts'
import { MovePageDialog } from './MovePageDialog.tsx'
import { pageMarkdown } from './markdownFiles.ts'
import { PageIcon } from './PageIcon.tsx'
import { PageMenuItems } from './PageMenuItems.tsx'
import { type Page, pathTo } from './pageTree.ts'
import { useJotwell } from './useJotwell.ts'
import { useMarkdownImport } from './useMarkdownImport.tsx'

interface PageBarProps {
  page: Page
  keeper: TextKeeper
  metaSaveStatus: MetaSaveStatus
  editor: Editor | undefined
  onSave: () => Promise<void>
  onComment: () => void
  /** Who else is here. */
  children: ReactNode
}

/** Where a page stands, whether it is stored, and what can be done with it. */
export function PageBar({
  page,
  keeper,
  metaSaveStatus,
  editor,
  onSave,
  onComment,
  children,
}: PageBarProps) {
  const { tree, canEdit } = useJotwell()
  const { chooseFiles, chooseFolder, fileField } = useMarkdownImport(page.id)
  const { user } = useAuth()
  const [isSharing, setSharing] = useState(false)
  const [isMoving, setMoving] = useState(false)
  // The tree doesn't list the page of a table's row, which has one above it all the same.
  const above = pathTo([...tree.pages, page], page.id)
  const isPrivate = page.private_to !== null

  const exportMarkdown = async () => {
    try {
      const document = await withPlainTables(keeper.content(), user?.id ?? '')
      const text = pageMarkdown(page, document, tree.pages)
      saveTextFile(`${page.title}.md`, text, 'text/markdown;charset=utf-8')
    } catch (error) {
      toast.error('The page was not exported', { description: messageOf(error) })
    }
  }

  return (
    <div className="sticky top-0 z-20 flex h-11 shrink-0 items-center gap-2 border-b bg-background px-4">
      <nav
        aria-label="Above this page"
        className="flex min-w-0 flex-1 items-center gap-1 max-sm:overflow-hidden"
      >
        {above.map(({ id, title }) => (
          <Fragment key={id}>
            <Link
              to={`/jotwell/${id}`}
              className="max-w-40 truncate rounded-sm px-1 text-muted-foreground hover:bg-accent hover:text-foreground"
            >
              {title}
            </Link>
            <span aria-hidden className="text-muted-foreground">
              /
            </span>
          </Fragment>
        ))}
        <span className="flex min-w-0 items-center gap-1.5 px-1">
          <PageIcon icon={page.icon} />
          <span dir="auto" className="truncate">
            {page.title}
          </span>
        </span>
        {isPrivate && <Badge>Private</Badge>}
        {page.archived_at && <Badge tone="warning">Archived</Badge>}
      </nav>
      <SaveStatus keeper={keeper} metaSaveStatus={metaSaveStatus} onSave={onSave} />
      {children}
      <IconButton
        icon={Search}
        size="icon-sm"
        label="Find in page"
        disabled={!editor}
        onClick={() => editor && actions.find.run(editor)}
      />
      <IconButton icon={MessageSquare} size="icon-sm" label="Comments" onClick={onComment} />
      {canEdit && (
        <>
          <IconButton
            icon={Share2}
            size="icon-sm"
            label="Share with people outside"
            onClick={() => setSharing(true)}
          />
          {isSharing && <PageShareDialog page={page} onClose={() => setSharing(false)} />}
          <Button
            variant="ghost"
            size="icon-sm"
            aria-label="Favorite"
            aria-pressed={page.is_favorite}
            onClick={() => tree.toggleFavorite(page.id)}
          >
            <Star aria-hidden className={cn(page.is_favorite && 'fill-warning text-warning')} />
          </Button>
          <DropdownMenu
            align="end"
            trigger={<IconButton icon={Ellipsis} size="icon-sm" label="More for this page" />}
          >
            <MenuItem icon={FileUp} onClick={chooseFiles}>
              Import Markdown…
            </MenuItem>
            <MenuItem icon={FolderUp} onClick={chooseFolder}>
              Import folder…
            </MenuItem>
            <MenuItem icon={FileDown} onClick={exportMarkdown}>
              Export as Markdown
            </MenuItem>
            <MenuSeparator />
            <PageMenuItems page={page} onMove={() => setMoving(true)} />
          </DropdownMenu>
          {isMoving && <MovePageDialog page={page} onClose={() => setMoving(false)} />}
          {fileField}
        </>
      )}
    </div>
  )
}

type SaveStatusProps = Pick<PageBarProps, 'keeper' | 'metaSaveStatus' | 'onSave'>

function SaveStatus({ keeper, metaSaveStatus, onSave }: SaveStatusProps) {
  const { status } = useSyncExternalStore(keeper.subscribe, keeper.state)
  const isFailed = status === 'failed' || metaSaveStatus === 'error'
  if (isFailed) {
    return <UnsavedNote keeper={keeper} label="Not saved. Try again" onSave={onSave} />
  }
  const isStored = status === 'saved' && ['idle', 'saved'].includes(metaSaveStatus)
  return (
    <span role="status" className="shrink-0 text-muted-foreground text-xs">
      {isStored ? 'Saved' : 'Saving…'}
    </span>
  )
}
