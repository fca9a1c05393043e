import { CloudOff, LoaderCircle } from 'lucide-react'
import { type ComponentProps, useEffect, useState, useSyncExternalStore } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { counted } from '#lib/text.ts'
import { KeptNotices } from './KeptNotices.tsx'
import type { KeptState } from './keptList.ts'

function followConnection(tell: () => void) {
  addEventListener('online', tell)
  addEventListener('offline', tell)
  return () => {
    removeEventListener('online', tell)
    removeEventListener('offline', tell)
  }
}

interface SyncChipProps {
  /** Each with what one of its rows is, in the singular. */
  lists?: readonly {
    field: string
    list: ComponentProps<typeof KeptNotices>['list'] & Pick<KeptState, 'waitingCount'>
  }[]
}

/** What a colleague left in a field, as far as it can be read: an id says nothing. */
const writeTheirs = (field: string, value: unknown) =>
  field.endsWith('_id') || (typeof value === 'object' && value !== null)
    ? 'something else'
    : shorten(String(value ?? '')) || 'nothing'

const shorten = (text: string) => (text.length > 120 ? `${text.slice(0, 120)}…` : text)

/** Whether colleagues see what is done here, and what still waits. Opens by itself where a question came up. */
export function SyncChip({ lists: sync = [] }: SyncChipProps) {
  const isOnline = useSyncExternalStore(followConnection, () => navigator.onLine)
  const waiting = sync.reduce((count, { list }) => count + list.waitingCount, 0)
  const disputed = sync.reduce(
    (count, { list }) => count + list.disputes.changed + list.disputes.deleted,
    0,
  )
  const [isOpen, setOpen] = useState(false)
  useEffect(() => setOpen(disputed > 0), [disputed])
  const isLocal = !isOnline || sync.some(({ list }) => list.failure)
  if (sync.length === 0) return null
  const label = disputed
    ? counted(disputed, 'question')
    : isLocal
      ? waiting
        ? `Local, ${waiting} waiting`
        : 'Local'
      : waiting
        ? 'Syncing'
        : 'Live'
  return (
    <Popover
      open={isOpen}
      onOpenChange={setOpen}
      align="end"
      className="w-[30rem] max-w-[90vw] overflow-hidden p-0"
      trigger={
        <Button variant="ghost" size="sm" className="text-muted-foreground">
          {isLocal ? (
            <CloudOff aria-hidden className="text-warning" />
          ) : waiting ? (
            <LoaderCircle aria-hidden className="animate-spin" />
          ) : (
            <span aria-hidden className="size-2 rounded-full bg-success" />
          )}
          {/* On a phone the dot says it, and leaves room for the account beside it. */}
          <span className={label === 'Live' ? 'max-sm:sr-only' : undefined}>{label}</span>
        </Button>
      }
    >
      <p className="px-4 py-3">
        {isLocal
          ? 'Offline – changes saved locally. They are sent by themselves when the connection is back.'
          : waiting
            ? 'Your last changes are on their way.'
            : 'Live sync active: colleagues see what you do at once.'}
      </p>
      {sync.map(({ field, list }) => (
        <KeptNotices key={field} list={list} field={field} textOf={writeTheirs} />
      ))}
    </Popover>
  )
}
