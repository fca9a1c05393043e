import { CloudAlert } from 'lucide-react'
import { useSyncExternalStore } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import type { TextKeeper } from './keepText.ts'

interface UnsavedNoteProps {
  keeper: Pick<TextKeeper, 'subscribe' | 'state' | 'discard' | 'release'>
  label: string
  onSave: () => Promise<void>
}

/**
 * Says that a text isn't stored, and tries again. Who may not store it any more can drop what they wrote: else they
 * would go on reading what nobody else does. Should they get the right back, it is stored by itself; what was written in a
 * locked text only at their wish.
 */
export function UnsavedNote({ keeper, label, onSave }: UnsavedNoteProps) {
  const { reason, isRefused, isHeld } = useSyncExternalStore(keeper.subscribe, keeper.state)
  const discard = async () => {
    const isSure = await confirm({
      title: 'Discard what you wrote?',
      description: `${reason} The text then says what everybody else reads.`,
      confirmLabel: 'Discard',
      destructive: true,
    })
    if (isSure) await keeper.discard()
  }
  return (
    <>
      {isRefused && (
        <span role="status" title={reason} className="max-w-72 truncate text-destructive text-xs">
          {/* The lock may have ended since. */}
          {isHeld ? 'Written while it was locked.' : reason}
        </span>
      )}
      <Button
        variant="ghost"
        size="sm"
        title={reason}
        onClick={isRefused ? discard : onSave}
        className="text-destructive"
      >
        <CloudAlert aria-hidden /> {isRefused ? 'Not saved. Discard…' : label}
      </Button>
      {isHeld && (
        <Button variant="ghost" size="sm" title={reason} onClick={() => void keeper.release()}>
          Save it
        </Button>
      )}
    </>
  )
}
