import { ChevronRight } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import { useOpenDocument } from '../../frame/openDocument.ts'
import type { OverlayProps } from '../../frame/panels.ts'
import { SidePanel } from '../../frame/SidePanel.tsx'
import { goToHeading, useHeadings } from './headings.ts'

const looks = ['font-semibold', 'pl-5 text-muted-foreground', 'pl-8 text-muted-foreground/80']

/** Every heading of the document, to see how it is built and to get there. */
export default function DocumentOutlinePanel({ onClose }: OverlayProps) {
  const { editor } = useOpenDocument()
  const { headings } = useHeadings(editor)
  return (
    <SidePanel title="Outline" onClose={onClose} className="w-60">
      {headings.length === 0 && (
        <p className="px-2 py-1 text-muted-foreground">
          No headings found.
          <br />
          Add headings to see an outline.
        </p>
      )}
      {headings.map((heading) => (
        <button
          key={heading.pos}
          type="button"
          onClick={() => editor && goToHeading(editor, heading)}
          className={cn(
            'group flex h-7 w-full items-center gap-1 rounded-md px-2 text-left hover:bg-accent',
            looks[Math.min(heading.level, 3) - 1],
          )}
        >
          <span className="min-w-0 flex-1 truncate">{heading.text || 'Untitled'}</span>
          <ChevronRight aria-hidden className="size-3.5 opacity-0 group-hover:opacity-100" />
        </button>
      ))}
    </SidePanel>
  )
}
