import { Badge } from '#core/ui/Badge.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import type { ExtractionFieldSpec } from '#lib/extraction/unifiedExtractionSchema.ts'
import type { Confidence, FieldSource } from '#lib/notes/extractionBlocks.ts'
import { ConfidenceBadge } from '../../parts/ConfidenceBadge.tsx'
import { SourceLink } from '../../parts/SourceLink.tsx'
import type { DraftCorrection } from './corrections.ts'
import { valueWords } from './valueWords.ts'

const reasons: Partial<Record<DraftCorrection['reason'], string>> = {
  low_confidence: 'Reason: low AI confidence',
  missing: "Reason: AI didn't extract this field",
}

interface DraftFieldLabelProps {
  spec: ExtractionFieldSpec
  confidence?: Confidence
  source?: FieldSource
  correction?: DraftCorrection
  onRestore: () => void
}

/** Beside a field's label: how sure its value is, where it stands, and what people changed. */
export function DraftFieldLabel({
  spec,
  confidence,
  source,
  correction,
  onRestore,
}: DraftFieldLabelProps) {
  const { locale } = useNotation()
  const words = (value: unknown) => valueWords(spec, value, locale)
  return (
    <span className="flex shrink-0 items-center gap-2">
      {correction && (
        <>
          <Tooltip
            delay={200}
            content={
              <span className="flex flex-col py-0.5">
                <strong className="font-semibold">Manual override</strong>
                <span>AI: {words(correction.before) || 'missing'}</span>
                <span>You: {words(correction.after) || 'empty'}</span>
                {reasons[correction.reason] && <span>{reasons[correction.reason]}</span>}
              </span>
            }
          >
            <button
              type="button"
              className="rounded-sm"
              aria-description={`AI: ${words(correction.before) || 'missing'}`}
            >
              <Badge tone="primary">Edited</Badge>
            </button>
          </Tooltip>
          <button
            type="button"
            title="Restore the AI-extracted value"
            onClick={onRestore}
            className="rounded-sm text-primary text-xs hover:underline"
          >
            restore
          </button>
        </>
      )}
      <SourceLink source={source} />
      <ConfidenceBadge level={confidence} />
    </span>
  )
}
