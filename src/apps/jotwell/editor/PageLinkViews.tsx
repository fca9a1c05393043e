import { type NodeViewProps, NodeViewWrapper } from '@tiptap/react'
import { ArrowUpRight } from 'lucide-react'
import { Link } from 'react-router'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { PageIcon } from '../pages/PageIcon.tsx'
import { usePageTree } from '../pages/usePageTree.ts'

/** The page that a link in a text leads to, by its name of today. */
export function LinkedPage({ pageId, isInline }: { pageId: string; isInline?: boolean }) {
  const { currentWorkspace } = useWorkspace()
  const { pages, query } = usePageTree(currentWorkspace?.id)
  const page = pages.find(({ id }) => id === pageId)
  const title = page?.title ?? (query.data ? 'Page not found' : '…')
  if (isInline) {
    return page ? (
      <Link
        to={`/jotwell/${page.id}`}
        className="rounded-sm bg-accent px-1 font-medium text-foreground! no-underline!"
      >
        {page.icon && <PageIcon icon={page.icon} className="mr-1 inline-grid size-[1em]" />}
        {title}
      </Link>
    ) : (
      <span className="text-muted-foreground">{title}</span>
    )
  }
  const content = (
    <>
      <PageIcon icon={page?.icon} />
      <span className="truncate">{title}</span>
    </>
  )
  return page ? (
    <Link
      to={`/jotwell/${page.id}`}
      className="flex h-8 items-center gap-2 rounded-md px-2 font-medium text-foreground! no-underline! hover:bg-accent"
    >
      {content}
      <ArrowUpRight aria-hidden className="size-3.5 text-muted-foreground" />
    </Link>
  ) : (
    <span className="flex h-8 items-center gap-2 px-2 text-muted-foreground">{content}</span>
  )
}

export const PageLinkView = ({ node }: NodeViewProps) => (
  <NodeViewWrapper className="my-1">
    <LinkedPage pageId={node.attrs.pageId} />
  </NodeViewWrapper>
)

export const PageMentionView = ({ node }: NodeViewProps) => (
  <NodeViewWrapper as="span" className="whitespace-nowrap">
    <LinkedPage pageId={node.attrs.pageId} isInline />
  </NodeViewWrapper>
)
