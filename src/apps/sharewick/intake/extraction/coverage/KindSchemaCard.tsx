import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { ScrollArea } from '#core/ui/ScrollArea.tsx'
import {
  type DocumentKindKey,
  type ExtractionFieldSpec,
  fieldsForKind,
  resolveExtractionTarget,
} from '#lib/extraction/unifiedExtractionSchema.ts'
import { kindLabel } from '../documentDraft.ts'
import { splitAtMatches, targetWords } from './filterFields.ts'

function Marked({ text, search }: { text: string; search: string }) {
  return splitAtMatches(text, search).map((piece, i) =>
    i % 2 === 1 ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a text keep their order.
      <mark key={i} className="rounded-xs bg-warning-tint text-inherit">
        {piece}
      </mark>
    ) : (
      piece
    ),
  )
}

interface KindSchemaCardProps {
  kind: DocumentKindKey
  /** Those that a filter lets through. */
  fields?: readonly ExtractionFieldSpec[]
  search?: string
}

/** What can be read from one kind of document, and where each value goes. */
export function KindSchemaCard({ kind, fields, search = '' }: KindSchemaCardProps) {
  const all = fieldsForKind(kind)
  const shown = fields ?? all
  const targets = shown.map((spec) => resolveExtractionTarget(spec, kind))
  const inColumns = targets.filter((target) => target.kind === 'column').length
  return (
    <Card className="flex flex-col gap-3">
      <header className="flex items-center gap-2">
        <h2 className="mr-auto truncate font-medium">{kindLabel(kind)}</h2>
        {shown.length < all.length && (
          <Badge tone="primary">{`${shown.length}/${all.length}`}</Badge>
        )}
        <Badge>{inColumns} cols</Badge>
        <Badge tone="outline">{shown.length - inColumns} notes</Badge>
      </header>
      <ScrollArea className="max-h-80">
        <ul className="flex flex-col gap-2.5">
          {shown.map((spec, i) => {
            const target = targets[i]!
            return (
              <li key={spec.field} className="flex items-start gap-3">
                <div className="min-w-0 flex-1">
                  <p className="font-medium">
                    <Marked text={spec.label} search={search} />
                  </p>
                  <p className="text-muted-foreground text-xs">
                    <Marked text={spec.field} search={search} /> · {spec.type}
                  </p>
                  {spec.description && (
                    <p className="line-clamp-2 text-muted-foreground text-xs">{spec.description}</p>
                  )}
                </div>
                <Badge
                  tone={target.kind === 'column' ? 'neutral' : 'outline'}
                  className="max-w-1/2 shrink"
                >
                  <span className="truncate" title={targetWords(target)}>
                    <Marked text={targetWords(target)} search={search} />
                  </span>
                </Badge>
              </li>
            )
          })}
        </ul>
      </ScrollArea>
    </Card>
  )
}
