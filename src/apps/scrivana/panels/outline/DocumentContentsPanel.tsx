import { RefreshCw } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useOpenDocument } from '../../frame/openDocument.ts'
import type { OverlayProps } from '../../frame/panels.ts'
import { SidePanel } from '../../frame/SidePanel.tsx'
import { goToHeading, useHeadings } from './headings.ts'

const looks = [
  { row: 'font-semibold', dot: 'bg-primary' },
  { row: 'pl-5 text-muted-foreground', dot: 'bg-primary/50' },
  { row: 'pl-8 text-muted-foreground text-xs', dot: 'bg-muted-foreground/50' },
]

/** The table of contents: every heading that says something. */
export default function DocumentContentsPanel({ onClose }: OverlayProps) {
  const { editor } = useOpenDocument()
  const { headings, refresh } = useHeadings(editor)
  const entries = headings.filter(({ text }) => text.trim())
  return (
    <SidePanel
      title="Contents"
      extra={
        <>
          <span className="text-muted-foreground text-xs tabular-nums">{entries.length}</span>
          <IconButton icon={RefreshCw} size="icon-sm" label="Refresh" onClick={refresh} />
        </>
      }
      onClose={onClose}
    >
      {entries.length === 0 && (
        <p className="px-2 py-1 text-muted-foreground">
          No headings found. Add H1, H2, or H3 headings to generate a table of contents.
        </p>
      )}
      {entries.map((heading) => (
        <button
          key={heading.pos}
          type="button"
          title={heading.text}
          onClick={() => editor && goToHeading(editor, heading)}
          className={cn(
            'flex h-7 w-full items-center gap-2 rounded-md px-2 text-left hover:bg-accent',
            looks[heading.level - 1]?.row,
          )}
        >
          <span
            aria-hidden
            className={cn('size-1.5 shrink-0 rounded-full', looks[heading.level - 1]?.dot)}
          />
          <span className="truncate">{heading.text}</span>
        </button>
      ))}
    </SidePanel>
  )
}
