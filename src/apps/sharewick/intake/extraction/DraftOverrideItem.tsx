import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { findExtractionField } from '#lib/extraction/unifiedExtractionSchema.ts'
import { ConfidenceBadge } from '../../parts/ConfidenceBadge.tsx'
import type { DraftCorrection } from './corrections.ts'
import { valueWords } from './valueWords.ts'

const reasons = {
  missing: { label: 'Filled in (AI missing)', tone: 'warning' },
  low_confidence: { label: 'Corrected low-confidence value', tone: 'destructive' },
  user_correction: { label: 'User correction', tone: 'primary' },
} as const

interface DraftOverrideItemProps {
  correction: DraftCorrection
  onRestore: () => void
}

/** One value that people changed, beside what was read. */
export function DraftOverrideItem({ correction, onRestore }: DraftOverrideItemProps) {
  const { locale } = useNotation()
  const spec = findExtractionField(correction.field)
  if (!spec) return null
  const { label, tone } = reasons[correction.reason]
  const sides = [
    ['AI', valueWords(spec, correction.before, locale) || 'missing'],
    ['You', valueWords(spec, correction.after, locale) || 'empty'],
  ]
  return (
    <li className="flex items-center gap-3 px-3 py-2">
      <div className="min-w-0 flex-1">
        <p className="flex items-center gap-2">
          <span className="font-medium">{spec.label}</span>
          <Badge tone={tone}>{label}</Badge>
          <ConfidenceBadge level={correction.ai_confidence} />
        </p>
        <dl className="mt-1 grid grid-cols-2 gap-3">
          {sides.map(([side, value]) => (
            <div key={side} className="flex min-w-0 gap-1.5">
              <dt className="text-muted-foreground">{side}</dt>
              <dd className="truncate" title={value}>
                {value}
              </dd>
            </div>
          ))}
        </dl>
      </div>
      <Button variant="ghost" size="sm" onClick={onRestore}>
        Restore
      </Button>
    </li>
  )
}
