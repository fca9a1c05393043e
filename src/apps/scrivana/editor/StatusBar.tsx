import { BookOpen, Eye, Focus, Minus, PanelRight, Plus } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { panelsOf } from '../frame/DocumentSidebar.tsx'
import { useOpenDocument } from '../frame/openDocument.ts'
import { useScrivanaOverlayContext } from '../frame/overlayContext.ts'
import type { TextStats } from '../text/useTextStats.ts'
import type { Pages } from './pages/usePages.ts'

const steps = [50, 75, 90, 100, 110, 125, 150, 200]
const pressed = 'aria-pressed:bg-primary-tint aria-pressed:text-primary'

interface StatusBarProps extends TextStats {
  /** Where a text is laid out on pages. */
  pages?: Pages
}

/** The text's length, and how it is looked at. */
export function StatusBar({ wordCount, charCount, readingTime, pages }: StatusBarProps) {
  const { document } = useOpenDocument()
  const ui = useScrivanaOverlayContext()
  const { zoom, setZoom } = ui
  return (
    <footer className="flex h-8 shrink-0 items-center gap-1 border-t bg-card px-2 text-muted-foreground text-xs print:hidden">
      <span className="min-w-0 flex-1 truncate px-1 tabular-nums">
        {pages && `Page ${pages.current} of ${pages.count} · `}
        {writeFigure(wordCount)} words
        <span className="max-md:hidden">
          {' '}
          · {writeFigure(charCount)} characters · {readingTime} read
        </span>
      </span>
      <IconButton
        icon={Eye}
        size="icon-sm"
        label="Preview with variables filled in"
        aria-pressed={ui.conditionalPreview}
        onClick={() => ui.setConditionalPreview(!ui.conditionalPreview)}
        className={pressed}
      />
      <IconButton
        icon={BookOpen}
        size="icon-sm"
        label="Reading mode"
        aria-pressed={ui.readingMode}
        onClick={() => ui.setReadingMode(!ui.readingMode)}
        className={pressed}
      />
      <IconButton
        icon={Focus}
        size="icon-sm"
        label="Focus mode"
        aria-pressed={ui.focusMode}
        onClick={() => ui.setFocusMode(!ui.focusMode)}
        className={pressed}
      />
      {panelsOf(document).length > 0 && (
        <IconButton
          icon={PanelRight}
          size="icon-sm"
          label="Panels"
          aria-pressed={ui.rightSidebarVisible}
          onClick={() => ui.setRightSidebarVisible(!ui.rightSidebarVisible)}
          className={pressed}
        />
      )}
      <IconButton
        icon={Minus}
        size="icon-sm"
        label="Zoom out"
        disabled={zoom <= steps[0]!}
        onClick={() => setZoom(steps.findLast((step) => step < zoom) ?? zoom)}
      />
      <Button
        variant="ghost"
        size="sm"
        title="Back to 100%"
        onClick={() => setZoom(100)}
        className="w-13 px-0 tabular-nums"
      >
        {zoom}%
      </Button>
      <IconButton
        icon={Plus}
        size="icon-sm"
        label="Zoom in"
        disabled={zoom >= steps.at(-1)!}
        onClick={() => setZoom(steps.find((step) => step > zoom) ?? zoom)}
      />
    </footer>
  )
}
