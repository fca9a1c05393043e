import { CircleCheck, TriangleAlert } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import {
  type MigrationResult,
  type ResultKey,
  resultLabels,
} from '#lib/ledger/migration/writePlan.ts'
import { MessageList } from './MessageList.tsx'

interface MigrationResultSummaryProps {
  result: MigrationResult
  onRestart: () => void
}

/** What became of an import, kind by kind. */
export function MigrationResultSummary({ result, onRestart }: MigrationResultSummaryProps) {
  const hasFailed = Object.values(result).some(({ failed }) => failed > 0)
  const Sign = hasFailed ? TriangleAlert : CircleCheck
  return (
    <section className="flex flex-col gap-4">
      <div className="flex items-start gap-3">
        <Sign
          aria-hidden
          className={hasFailed ? 'mt-0.5 size-6 text-warning' : 'mt-0.5 size-6 text-success'}
        />
        <div>
          <h2 className="font-semibold text-base">
            {hasFailed ? 'Migration finished with issues' : 'Migration complete'}
          </h2>
          <p className="text-muted-foreground">
            Your data is now in Fiscora. Review the imported records, then check reports → Trial
            Balance.
          </p>
        </div>
      </div>
      <Card className="divide-y p-0">
        {(Object.keys(resultLabels) as ResultKey[]).map((key) => {
          const { created, skipped, failed, errors } = result[key]
          if (!created && !skipped && !failed && errors.length === 0) return null
          return (
            <div key={key} className="flex flex-col gap-1.5 px-4 py-3">
              <div className="flex items-center gap-2">
                <span className="flex-1 font-medium">{resultLabels[key]}</span>
                {created > 0 && <Badge tone="success">{created} imported</Badge>}
                {skipped > 0 && <Badge>{skipped} skipped</Badge>}
                {failed > 0 && <Badge tone="destructive">{failed} failed</Badge>}
              </div>
              <MessageList
                tone={failed > 0 ? 'destructive' : 'neutral'}
                messages={errors}
                most={10}
              />
            </div>
          )
        })}
      </Card>
      <Button variant="outline" className="w-fit" onClick={onRestart}>
        Import more data
      </Button>
    </section>
  )
}
