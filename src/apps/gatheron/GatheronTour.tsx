/*
 * Leads through a fixed list of steps in one dialog. The index of the current step is the only
 * state: title, icon, description, progress bars and button labels are all derived from it.
 * Leaving is up to the parent, which is told through `onClose` and has to stop rendering the
 * dialog.
 */
import { AudioLines, ListChecks, Lock, Mic } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Dialog, DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'

/**
 * The order here is the order shown. Titles also serve as React keys for the progress bars, so no
 * two may be the same.
 */
const steps = [
  {
    icon: Mic,
    title: 'Record a meeting',
    description:
      'Each second is kept on this device first. Nothing is lost if the window closes or the connection breaks.',
  },
  {
    icon: AudioLines,
    title: 'Find what was said',
    description: 'Recordings are written down by speaker. Search all of them at once with Ctrl+K.',
  },
  {
    icon: ListChecks,
    title: 'Know what to do next',
    description: 'You get a summary, and a list of who promised what.',
  },
  {
    icon: Lock,
    title: 'You say who hears it',
    description:
      'Everybody in the workspace, unless you keep a recording to yourself. Tell people that you record them.',
  },
]

/** What recordings do, for newcomers. */
export function GatheronTour({ onClose }: { onClose: () => void }) {
  const [at, setAt] = useState(0)
  // The `!` holds because the index cannot leave the list: Back is disabled at 0, and on the last
  // step the other button closes instead of adding one. With four steps it stays between 0 and 3.
  const { icon: Icon, title, description } = steps[at]!
  const isLast = at === steps.length - 1
  // Bars are filled up to and including the current step: at index 1 the first two of four are
  // filled, and the label reads "Step 2 of 4".
  return (
    <Dialog open onOpenChange={onClose} isLive size="sm" title={title} description={description}>
      <DialogBody className="flex flex-col gap-5">
        <Icon aria-hidden className="size-12 rounded-xl bg-primary-tint p-3 text-primary" />
        <div role="img" aria-label={`Step ${at + 1} of ${steps.length}`} className="flex gap-1.5">
          {steps.map((step, i) => (
            <span
              key={step.title}
              className={cn('h-1 flex-1 rounded-full', i <= at ? 'bg-primary' : 'bg-accent')}
            />
          ))}
        </div>
      </DialogBody>
      <DialogFooter>
        <Button
          variant="ghost"
          className="mr-auto"
          disabled={at === 0}
          onClick={() => setAt(at - 1)}
        >
          Back
        </Button>
        <Button onClick={() => (isLast ? onClose() : setAt(at + 1))}>
          {isLast ? 'Get Started' : 'Next'}
        </Button>
      </DialogFooter>
    </Dialog>
  )
}
