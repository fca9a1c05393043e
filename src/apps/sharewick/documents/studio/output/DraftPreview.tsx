import { useMemo } from 'react'
import { PaperFrame } from '#core/papers/PaperPreview.tsx'
import type { VariableRegistry } from '#lib/templates/variable.ts'
import type { StudioDraft } from '../template.ts'
import { previewStudioDocument } from './renderStudioDocument.ts'
import { useDraftFormats } from './useDraftOutput.ts'

interface DraftPreviewProps {
  draft: StudioDraft
  registry: VariableRegistry
}

/** The document as its readers will see it, with all values and signatures in place. */
export function DraftPreview({ draft, registry }: DraftPreviewProps) {
  const { locale, dateFormat, currencyCode } = useDraftFormats(draft)
  const html = useMemo(
    () => previewStudioDocument({ draft, registry, locale, dateFormat, currencyCode }),
    [draft, registry, locale, dateFormat, currencyCode],
  )
  return <PaperFrame title={draft.title} html={html} className="flex-1 rounded-none border-0" />
}
