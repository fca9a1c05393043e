import { FileWarning } from 'lucide-react'
import { useSyncExternalStore } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { counted } from '#core/ui/notation.ts'
import { Popover } from '#core/ui/Popover.tsx'
import { sum } from '#lib/number.ts'
import { AsideNotices } from './KeptNotices.tsx'
import { leftBehind, watchLeftBehind } from './openLists.ts'

/** In every title bar: words that were refused in a list that isn't on screen, or is no more, with their reason. */
export function LeftBehind() {
  const left = useSyncExternalStore(watchLeftBehind, leftBehind)
  if (left.length === 0) return null
  const count = sum(left.map(({ refusals }) => refusals.length))
  return (
    <Popover
      align="end"
      className="max-h-(--available-height) w-[30rem] max-w-[90vw] overflow-auto p-0"
      trigger={
        <Button variant="ghost" size="sm" className="text-destructive">
          <FileWarning aria-hidden />
          <span className="max-sm:sr-only">{counted(count, 'unsaved change')}</span>
        </Button>
      }
    >
      <p className="px-4 py-3 text-muted-foreground">
        Written elsewhere, and not taken there. Your words are still on this device.
      </p>
      {left.map(({ list, refusals }) => (
        <AsideNotices key={refusals[0]!.changeId} list={{ ...list, questions: [], refusals }} />
      ))}
    </Popover>
  )
}
