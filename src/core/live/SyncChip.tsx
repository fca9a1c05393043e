import { CloudOff, LoaderCircle, TriangleAlert } from 'lucide-react'
import { useEffect, useState, useSyncExternalStore } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { isEditable } from '#core/ui/keyboardScope.ts'
import { counted } from '#core/ui/notation.ts'
import { Popover } from '#core/ui/Popover.tsx'
import { KeptNotices, type Unstored } from './KeptNotices.tsx'
import type { KeptState } from './keptList.ts'

function followConnection(tell: () => void) {
  addEventListener('online', tell)
  addEventListener('offline', tell)
  return () => {
    removeEventListener('online', tell)
    removeEventListener('offline', tell)
  }
}

/** What opens by itself would lie over the words that somebody is typing: it waits until they leave the field. */
function onceNobodyWrites(open: () => void): () => void {
  const isWriting = () => isEditable(document.activeElement)
  const end = () => document.removeEventListener('focusout', look)
  // The next field has the focus a moment later.
  const look = () =>
    setTimeout(() => {
      if (isWriting()) return
      end()
      open()
    })
  if (isWriting()) document.addEventListener('focusout', look)
  else open()
  return end
}

interface SyncChipProps {
  /** Each with what one of its rows is, in the singular. */
  lists?: readonly { field: string; list: Unstored & Pick<KeptState, 'waitingCount'> }[]
}

/** Whether colleagues see what is done here, and what still waits. Opens by itself where a question came up. */
export function SyncChip({ lists: sync = [] }: SyncChipProps) {
  const isOnline = useSyncExternalStore(followConnection, () => navigator.onLine)
  const waiting = sync.reduce((count, { list }) => count + list.waitingCount, 0)
  const asked = sync.reduce((count, { list }) => count + list.questions.length, 0)
  const refused = sync.reduce((count, { list }) => count + list.refusals.length, 0)
  const [opened, setOpened] = useState<'by itself' | 'by hand'>()
  useEffect(() => {
    if (asked + refused === 0) return setOpened(undefined)
    return onceNobodyWrites(() => setOpened('by itself'))
  }, [asked, refused])
  const isLocal = !isOnline || sync.some(({ list }) => list.failure)
  if (sync.length === 0) return null
  const label = asked
    ? counted(asked, 'question')
    : refused
      ? `${refused} not saved`
      : isLocal
        ? waiting
          ? `Local, ${waiting} waiting`
          : 'Local'
        : waiting
          ? 'Syncing'
          : 'Live'
  return (
    <Popover
      open={opened !== undefined}
      onOpenChange={(isOpen) => setOpened(isOpen ? 'by hand' : undefined)}
      keepsFocus={opened === 'by itself'}
      align="end"
      className="w-[30rem] max-w-[90vw] max-h-(--available-height) overflow-auto p-0"
      trigger={
        <Button variant="ghost" size="sm" className="text-muted-foreground">
          {asked + refused > 0 ? (
            <TriangleAlert aria-hidden className="text-warning" />
          ) : isLocal ? (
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
        <KeptNotices key={field} list={list} field={field} />
      ))}
    </Popover>
  )
}
