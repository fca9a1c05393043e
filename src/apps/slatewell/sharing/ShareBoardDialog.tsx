/*
 * Switches the public link of a board on and off and sets its last day. The sharing state is not
 * copied here: it is read from the board passed in and written through onChange, so the dialog
 * shows a change once the caller hands down the changed board. Only the busy and copied signs are
 * its own state.
 */
import { Check, Copy, Globe, Lock } from 'lucide-react'
import { useEffect, useState } from 'react'
import { publicLink } from '#core/data/pageSettings.ts'
import { Button } from '#core/ui/Button.tsx'
import { copyText } from '#core/ui/copyText.ts'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { toast } from '#core/ui/toast.tsx'
import { addDays, type Day, dayOf, localToday } from '#lib/day.ts'
import type { Board, BoardChange } from '../records/boards.ts'

interface ShareBoardDialogProps {
  board: Board
  /**
   * The promise settles the switch: success is reported when it resolves and failure when it
   * rejects.
   */
  onChange: (change: BoardChange) => { stored: Promise<void> }
  onClose: () => void
}

/** A link works through the whole of its last day. */
const endOf = (day: Day | null) => day && new Date(`${day}T23:59:59`).toISOString()
/**
 * Counted from today at each opening: a board opened on 1 March works through 31 March, local
 * time.
 */
const usualDays = 30

/** Shows a board to anyone with its link, and ends that again. */
export function ShareBoardDialog({ board, onChange, onClose }: ShareBoardDialogProps) {
  const { is_public, public_slug, public_until } = board
  const [isBusy, setBusy] = useState(false)
  const [isCopied, setCopied] = useState(false)
  const day = public_until ? dayOf(new Date(public_until)) : null
  // No date means no end, so null is never over. This is worked out at render, so the error does
  // not appear by itself at the moment the link ends.
  const isOver = public_until !== null && new Date(public_until) < new Date()
  // Takes the check mark away after two seconds. The cleanup stops the timer when the dialog
  // closes earlier. A second copy within that time does not prolong it, since isCopied stays true
  // and the effect does not run again.
  useEffect(() => {
    if (!isCopied) return
    const timer = setTimeout(() => setCopied(false), 2000)
    return () => clearTimeout(timer)
  }, [isCopied])
  const open = async (next: boolean) => {
    setBusy(true)
    try {
      // Opening sets a new end and replaces a former one. Closing sends only is_public, so the
      // stored end stays as it was.
      const until = next ? { public_until: endOf(addDays(localToday(), usualDays)) } : {}
      await onChange({ is_public: next, ...until }).stored
      toast.success(next ? 'Board is now public' : 'Board is now private')
    } catch {
      toast.error('Failed to update sharing')
    } finally {
      // Runs after success and failure alike, or the switch would stay disabled after an error.
      setBusy(false)
    }
  }
  // A board can have no slug yet, and then there is no link. The fields below need both is_public
  // and a link, so they wait until the slug is there.
  const link = public_slug && publicLink(`/board/${public_slug}`)
  const Sign = is_public ? Globe : Lock
  // Emptying the date picker passes null through endOf unchanged, which stores a link without an
  // end.
  return (
    <Dialog
      open
      isLive
      size="sm"
      onOpenChange={onClose}
      title={
        <span className="flex items-center gap-2">
          <Sign aria-hidden className="size-4" /> Share Board
        </span>
      }
      description={
        is_public
          ? 'Anyone with the link can view this board (read-only).'
          : 'Enable sharing to generate a public link for this board.'
      }
    >
      <DialogBody className="pb-5">
        <Switch
          label="Public access"
          checked={is_public}
          disabled={isBusy}
          onCheckedChange={open}
        />
        {is_public && link && (
          <>
            <Field label="Public link" error={isOver ? 'This link has ended.' : undefined}>
              <div className="flex gap-2">
                <Input readOnly value={link} onFocus={(event) => event.currentTarget.select()} />
                <Button
                  variant="outline"
                  onClick={async () => {
                    await copyText(link, 'Link copied to clipboard')
                    // Set only after the copying has finished, so the check mark does not run
                    // ahead of it.
                    setCopied(true)
                  }}
                >
                  {isCopied ? <Check aria-hidden /> : <Copy aria-hidden />}
                  {isCopied ? 'Copied' : 'Copy'}
                </Button>
              </div>
            </Field>
            <Field
              label="Works until"
              help="Leave it empty for a link that works until you end it."
            >
              <DatePicker
                min={localToday()}
                value={day}
                onValueChange={(next) => void onChange({ public_until: endOf(next) })}
              />
            </Field>
          </>
        )}
      </DialogBody>
    </Dialog>
  )
}
