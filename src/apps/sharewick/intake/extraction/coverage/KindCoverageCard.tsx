import { useQuery } from '@tanstack/react-query'
import { Badge, StatusBadge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { ScrollArea } from '#core/ui/ScrollArea.tsx'
import type { DocumentKindKey } from '#lib/extraction/unifiedExtractionSchema.ts'
import type { ExtractionBlock } from '#lib/notes/extractionBlocks.ts'
import { useEquity } from '../../../frame/EquityProvider.tsx'
import { kindLabel } from '../documentDraft.ts'
import { coverageOf, extractionQuery } from './latestExtractions.ts'
import { NumberTile } from './NumberTile.tsx'

function CoverageDetails({ kind, block }: { kind: DocumentKindKey; block: ExtractionBlock }) {
  const { format } = useEquity()
  const { captured, missingColumns, missingNotes } = coverageOf(kind, block)
  const missing = [
    ...missingColumns.map((spec) => ({ spec, isHigh: true })),
    ...missingNotes.map((spec) => ({ spec, isHigh: false })),
  ]
  const facts = [
    ['Source', block.provenance.source_file],
    ['Extracted', block.extracted_at && format.formatDate(block.extracted_at)],
    ['App', block.app_version],
  ].filter(([, value]) => value)
  return (
    <>
      <dl className="flex flex-wrap gap-x-4 gap-y-1 text-xs">
        {facts.map(([label, value]) => (
          <div key={label} className="flex min-w-0 gap-1">
            <dt className="text-muted-foreground">{label}:</dt>
            <dd className="truncate">{value}</dd>
          </div>
        ))}
      </dl>
      <div className="grid grid-cols-3 max-sm:grid-cols-2 gap-2">
        <NumberTile label="Captured" value={captured} tone="emerald" />
        <NumberTile
          label="Missing cols"
          value={missingColumns.length}
          tone={missingColumns.length > 0 ? 'red' : 'muted'}
        />
        <NumberTile
          label="Missing notes"
          value={missingNotes.length}
          tone={missingNotes.length > 0 ? 'amber' : 'muted'}
        />
      </div>
      {missing.length === 0 ? (
        <p className="text-muted-foreground">All schema fields present in latest extraction.</p>
      ) : (
        <ScrollArea className="max-h-48">
          <ul className="flex flex-col gap-1">
            {missing.map(({ spec, isHigh }) => (
              <li key={spec.field} className="flex justify-between gap-3">
                <span className="truncate">{spec.label}</span>
                <StatusBadge
                  tone={isHigh ? 'destructive' : 'warning'}
                  className="text-muted-foreground text-xs"
                >
                  {isHigh ? 'high' : 'low'}
                </StatusBadge>
              </li>
            ))}
          </ul>
        </ScrollArea>
      )}
    </>
  )
}

/** How much the latest extraction of a kind brought. */
export function KindCoverageCard({ kind }: { kind: DocumentKindKey }) {
  const { companyId } = useEquity()
  const query = useQuery(extractionQuery(kind, companyId))
  const block = query.data
  return (
    <Card className="flex flex-col gap-3">
      <header className="flex items-center justify-between gap-2">
        <h2 className="truncate font-medium">{kindLabel(kind)}</h2>
        {query.data !== undefined && (
          <Badge tone={block ? 'primary' : 'outline'}>
            {block ? `v${block.version}` : 'No data'}
          </Badge>
        )}
      </header>
      <QueryView query={query}>
        {(found) =>
          found ? (
            <CoverageDetails kind={kind} block={found} />
          ) : (
            <p className="text-muted-foreground">
              No extraction blocks found in recent rows for this kind.
            </p>
          )
        }
      </QueryView>
    </Card>
  )
}
