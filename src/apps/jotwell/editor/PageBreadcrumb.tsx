import { NodeViewWrapper } from '@tiptap/react'
import { ChevronRight, House } from 'lucide-react'
import { Fragment } from 'react'
import { Link } from 'react-router'
import { useFrame } from '#core/frame/useFrame.ts'
import { PageIcon } from '../pages/PageIcon.tsx'
import { pathTo } from '../pages/pageTree.ts'
import { useJotwell } from '../pages/useJotwell.ts'

const mostCrumbs = 10
const linkClass =
  'flex min-w-0 items-center gap-1 rounded-sm px-1 py-0.5 text-muted-foreground! no-underline! hover:bg-accent hover:text-foreground!'

/** The way down to the open page, each step a link. */
export function PageBreadcrumb({ pageId }: { pageId: string }) {
  const { pages } = useJotwell().tree
  const page = pages.find(({ id }) => id === pageId)
  const crumbs = page ? [...pathTo(pages, pageId), page].slice(-mostCrumbs) : []
  return (
    <nav aria-label="Breadcrumb" className="flex flex-wrap items-center gap-0.5 text-xs">
      <Link to="/jotwell" aria-label="Home" className={linkClass}>
        <House aria-hidden className="size-3.5" />
      </Link>
      {crumbs.map(({ id, icon, title }) => (
        <Fragment key={id}>
          <ChevronRight aria-hidden className="size-3 shrink-0 text-muted-foreground" />
          <Link to={`/jotwell/${id}`} className={linkClass}>
            <PageIcon icon={icon} className="size-3" />
            <span dir="auto" className="max-w-40 truncate">
              {title || 'Untitled'}
            </span>
          </Link>
        </Fragment>
      ))}
    </nav>
  )
}

export function BreadcrumbView() {
  const { detail } = useFrame()
  return (
    <NodeViewWrapper contentEditable={false} className="my-2">
      <PageBreadcrumb pageId={detail ?? ''} />
    </NodeViewWrapper>
  )
}
