import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { plural } from '#lib/text.ts'

interface BulkSendCompleteProps {
  total: number
  sent: number
  failed: number
  templateName: string
  errors: readonly string[]
  /** What kept the links of those that were created in the house. */
  warning?: string
  onViewDocuments: () => void
  onSendMore: () => void
}

export function BulkSendComplete({
  total,
  sent,
  failed,
  templateName,
  errors,
  warning,
  onViewDocuments,
  onSendMore,
}: BulkSendCompleteProps) {
  const tiles = [
    { label: 'Total', count: total },
    { label: 'Created', count: sent },
    { label: 'Failed', count: failed },
  ]
  return (
    <div className="flex flex-col gap-5">
      <div>
        <h2 className="font-semibold text-lg">Bulk Send Complete</h2>
        <p className="text-muted-foreground">
          Successfully created "{templateName}" for {plural(sent, 'recipient')}
        </p>
      </div>
      <dl className="grid grid-cols-3 max-sm:grid-cols-2 gap-3">
        {tiles.map(({ label, count }) => (
          <Card key={label}>
            <dt className="text-muted-foreground">{label}</dt>
            <dd className="font-semibold text-2xl tabular-nums">{count}</dd>
          </Card>
        ))}
      </dl>
      {warning && <Notice tone="warning">{warning}</Notice>}
      {errors.length > 0 && (
        <Notice tone="destructive">
          <ul className="max-h-64 overflow-y-auto">
            {errors.map((line) => (
              <li key={line}>{line}</li>
            ))}
          </ul>
        </Notice>
      )}
      <div className="flex gap-2">
        <Button onClick={onViewDocuments}>View Documents</Button>
        <Button variant="outline" onClick={onSendMore}>
          Send More
        </Button>
      </div>
    </div>
  )
}
