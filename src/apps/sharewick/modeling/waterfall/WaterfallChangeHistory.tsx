import { ArrowRight, Undo2 } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import { useWaterfallPrefsAudit, type WaterfallPrefsAuditEntry } from './useWaterfallPrefsAudit.ts'
import { prefText } from './waterfallPrefs.ts'
import { prefLabel } from './waterfallWords.ts'

const shortList = 8

interface WaterfallChangeHistoryProps {
  currencySymbol?: string
  onRevert?: (entry: WaterfallPrefsAuditEntry) => void
}

/** What the user changed in the inputs, each with a way back. */
export function WaterfallChangeHistory({
  currencySymbol = '$',
  onRevert,
}: WaterfallChangeHistoryProps) {
  const { entries, isLoading, query } = useWaterfallPrefsAudit()
  const { locale } = useNotation()
  const [showsAll, setShowsAll] = useState(false)
  const { moment: writeMoment } = useNotation()
  if (query.error && !query.data) {
    return (
      <LoadFailure
        title="The change history could not be loaded."
        error={query.error}
        onRetry={query.refetch}
      />
    )
  }

  return (
    <section className="rounded-lg border bg-card">
      <header className="flex min-h-11 items-center gap-2 border-b px-4">
        <h3 className="font-medium">Change history</h3>
        <Badge>{entries.length}</Badge>
        {entries.length > shortList && (
          <Button
            size="sm"
            variant="ghost"
            className="ml-auto"
            onClick={() => setShowsAll(!showsAll)}
          >
            {showsAll ? 'Show less' : `Show all (${entries.length})`}
          </Button>
        )}
      </header>
      {entries.length === 0 ? (
        <p className="px-4 py-6 text-center text-muted-foreground">
          {isLoading
            ? 'Loading…'
            : 'No preference changes recorded yet. Edits will appear here automatically.'}
        </p>
      ) : (
        <ul className={cn('divide-y', showsAll && 'max-h-112 overflow-y-auto')}>
          {(showsAll ? entries : entries.slice(0, shortList)).map((entry) => {
            const before = prefText(entry.field_key, entry.old_value, currencySymbol, locale)
            return (
              <li key={entry.id} className="flex h-9 items-center gap-3 px-4">
                <span className="w-48 truncate">{prefLabel(entry.field_key)}</span>
                <span className="flex min-w-0 flex-1 items-center gap-2 tabular-nums">
                  <span className="text-muted-foreground">{before}</span>
                  <ArrowRight aria-label="to" className="size-3.5 shrink-0 text-muted-foreground" />
                  {prefText(entry.field_key, entry.new_value, currencySymbol, locale)}
                </span>
                <time
                  dateTime={entry.changed_at}
                  title={writeMoment(entry.changed_at)}
                  className="text-muted-foreground text-xs"
                >
                  {timeAgo(entry.changed_at, new Date())}
                </time>
                {onRevert && (
                  <IconButton
                    icon={Undo2}
                    label={`Revert to ${before}`}
                    size="icon-sm"
                    onClick={() => onRevert(entry)}
                  />
                )}
              </li>
            )
          })}
        </ul>
      )}
    </section>
  )
}
