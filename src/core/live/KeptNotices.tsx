import { Button } from '#core/ui/Button.tsx'
import { Notice } from '#core/ui/Notice.tsx'

interface KeptNoticesProps {
  /** A kept list, as `useKeptList` gives it. */
  list: {
    failure?: string
    disputedCount: number
    retry: () => unknown
    discard: () => void
    settleDisputes: (isOwn: boolean) => void
  }
  /** What people write in it. */
  fields?: string
}

/** What was written and isn't stored, and why; and the question whose words stay. */
export function KeptNotices({ list, fields = 'fields' }: KeptNoticesProps) {
  const { failure, disputedCount, retry, discard, settleDisputes } = list
  return (
    <div className="[&_p]:m-0">
      {failure && (
        <Notice
          tone="destructive"
          title={`Some ${fields} aren’t saved`}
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
          title={`Somebody changed the same ${fields} since, or deleted the row, in ${disputedCount === 1 ? '1 row' : `${disputedCount} rows`}`}
          className="rounded-none"
          actions={
            <>
              <Button size="sm" variant="ghost" onClick={() => settleDisputes(false)}>
                Keep theirs
              </Button>
              <Button size="sm" variant="outline" onClick={() => settleDisputes(true)}>
                Keep mine
              </Button>
            </>
          }
        >
          You still see what you wrote. It isn’t saved until you choose.
        </Notice>
      )}
    </div>
  )
}
