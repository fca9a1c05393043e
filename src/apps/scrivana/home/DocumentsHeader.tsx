import { FilePlus2, FileUp, LayoutTemplate, Sparkles } from 'lucide-react'
import { AppBrandMark } from '#core/apps/AppBrandMark.tsx'
import { Button } from '#core/ui/Button.tsx'
import { writeFigure } from '#core/ui/notation.ts'

interface DocumentsHeaderProps {
  /** What is listed; the app's own name for everything. */
  label?: string
  documentCount: number
  /** Buttons without a handler are left out. */
  onCreateDocument?: () => Promise<void>
  onOpenTemplateLibrary?: () => void
  onOpenAIGenerate?: () => void
  onOpenImport?: () => void
}

export function DocumentsHeader({
  label = 'Scrivana',
  documentCount,
  onCreateDocument,
  onOpenTemplateLibrary,
  onOpenAIGenerate,
  onOpenImport,
}: DocumentsHeaderProps) {
  return (
    <header className="flex flex-wrap items-center justify-between gap-x-6 gap-y-3">
      <h1>
        <AppBrandMark appId="scrivana" label={label} iconClassName="size-8">
          {writeFigure(documentCount)} document{documentCount === 1 ? '' : 's'}
        </AppBrandMark>
      </h1>
      <div className="flex flex-wrap items-center gap-2">
        {onOpenAIGenerate && (
          <Button variant="outline" onClick={onOpenAIGenerate}>
            <Sparkles aria-hidden /> AI Generate
          </Button>
        )}
        {onOpenTemplateLibrary && (
          <Button variant="outline" onClick={onOpenTemplateLibrary}>
            <LayoutTemplate aria-hidden /> Template
          </Button>
        )}
        {onOpenImport && (
          <Button variant="outline" onClick={onOpenImport}>
            <FileUp aria-hidden /> Import
          </Button>
        )}
        {onCreateDocument && (
          <Button onClick={onCreateDocument}>
            <FilePlus2 aria-hidden /> New Document
          </Button>
        )}
      </div>
    </header>
  )
}
