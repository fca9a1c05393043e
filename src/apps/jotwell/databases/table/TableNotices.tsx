import { Button } from '#core/ui/Button.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import type { InlineDatabase } from '../useInlineDatabase.ts'

/** What is typed and not stored, and why. */
export function TableNotices({ table }: { table: InlineDatabase }) {
  const { failure, disputedCount, discard, retry, settle } = table
  return (
    <div className="[&_p]:m-0">
      {failure && (
        <Notice
          tone="destructive"
          title="Some cells aren’t saved"
          className="rounded-none"
          actions={
            <>
              <Button size="sm" variant="ghost" onClick={discard}>
                Discard
              </Button>
              <Button size="sm" variant="outline" onClick={retry}>
                Try again
              </Button>
            </>
          }
        >
          {failure}
        </Notice>
      )}
      {disputedCount > 0 && (
        <Notice
          tone="warning"
          title={`Someone else changed the same cells in ${disputedCount === 1 ? '1 row' : `${disputedCount} rows`}`}
          className="rounded-none"
          actions={
            <>
              <Button size="sm" variant="ghost" onClick={() => settle(false)}>
                Keep theirs
              </Button>
              <Button size="sm" variant="outline" onClick={() => settle(true)}>
                Keep mine
              </Button>
            </>
          }
        >
          The table shows what you typed before it could be saved.
        </Notice>
      )}
    </div>
  )
}
