import { Button } from '#core/ui/Button.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { plural } from '#lib/text.ts'
import type { KeptState } from './keptList.ts'

interface KeptNoticesProps {
  /** A kept list, as `useKeptList` gives it. */
  list: Pick<KeptState, 'disputes' | 'failure'> & {
    retry: () => unknown
    discard: () => void
    settleDisputes: (isOwn: boolean) => void
  }
  /** What people write in it. */
  field?: string
  /** How a value reads. */
  textOf?: (field: string, value: unknown) => string
}

/** What was written and isn't stored, and why; and the question whose words stay. */
export const KeptNotices = ({ list, field = 'field', textOf }: KeptNoticesProps) => (
  <div className="[&_p]:m-0">
    {list.failure && (
      <Notice
        tone="destructive"
        title={`Some ${field}s aren’t saved`}
        className="rounded-none"
        actions={
          <>
            <Button size="sm" variant="ghost" onClick={list.discard}>
              Discard
            </Button>
            <Button size="sm" variant="outline" onClick={list.retry}>
              Try again
            </Button>
          </>
        }
      >
        {list.failure}
      </Notice>
    )}
    <DisputeNotice list={list} field={field} textOf={textOf} />
  </div>
)

export function DisputeNotice({ list, field = 'field', textOf }: KeptNoticesProps) {
  const { changed, deleted, theirs } = list.disputes
  if (changed + deleted === 0) return null
  return (
    <Notice
      tone="warning"
      title={
        changed
          ? `Somebody changed the same ${field} since.`
          : `Somebody deleted ${plural(deleted, 'row')} in which you wrote.`
      }
      className="rounded-none"
      actions={
        <>
          <Button size="sm" variant="ghost" onClick={() => list.settleDisputes(false)}>
            {changed ? 'Keep theirs' : 'Let it go'}
          </Button>
          <Button size="sm" variant="outline" onClick={() => list.settleDisputes(true)}>
            {changed ? 'Keep mine' : 'Put it back'}
          </Button>
        </>
      }
    >
      {theirs && textOf && `It says “${textOf(theirs.field, theirs.value)}” now. `}
      You still see what you wrote{changed > 1 && ` in ${plural(changed, 'row')}`}, and it isn’t
      saved until you choose.
    </Notice>
  )
}
