/*
 * Lets the user pick one of the redesign styles and applies it to the deck. The choice lives
 * twice, in component state for the display and in a module variable for the next opening. On
 * confirmation, every slide is worked out against the old and the new theme, then the theme and
 * the slides are changed, and the dialog closes once the slides are stored.
 */
import { WandSparkles } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { useDeck } from '../editor/deckControl.ts'
import { redesigned, redesignStyles } from '../model/redesign.ts'
import type { Deck } from '../records/decks.ts'

/** What was chosen last; closing the dialog doesn't reset it. */
let last = 'modern'

export default function RedesignDialog({ onClose }: { onClose: () => void }) {
  const deck = useDeck()
  const { slides } = deck.lists()
  const [chosen, setChosen] = useState(last)
  const [isRedesigning, run] = useBusy()
  const redesign = async () => {
    // The assertion holds because chosen is either the id of a listed style or the initial
    // 'modern'. An entry with that id has to stay in redesignStyles, or the destructuring throws.
    const { theme, style } = redesignStyles.find(({ id }) => id === chosen)!
    // Read again at the click, so slides changed while the dialog was open are included. The old
    // theme is taken before changeDeck, as redesigned compares against it.
    const { theme: before, slides: all, changeDeck, changeSlides } = deck.lists()
    const changed = all.map((slide) => {
      const { elements, background } = redesigned(slide, before, { theme, style })
      // Only these two fields go into the change of a slide.
      return [slide.id, { elements, background }] as const
    })
    // The cast through unknown switches the type check off here, so the compiler won't report it
    // if the two theme types drift apart.
    changeDeck({ theme: theme as unknown as Deck['theme'] })
    // Waiting for stored keeps the button busy until then. If it rejects, onClose isn't reached
    // and the dialog stays open.
    await changeSlides({ changed: new Map(changed) }).stored
    onClose()
  }
  return (
    <Dialog
      open
      isLive
      onOpenChange={onClose}
      title={
        <span className="flex items-center gap-2">
          <WandSparkles aria-hidden className="size-4" /> Redesign Deck
        </span>
      }
      description={`Apply a new visual theme and layout style to all ${slides.length} slides. Your text content and data will be preserved.`}
    >
      <DialogBody className="grid grid-cols-2 gap-2">
        {redesignStyles.map(({ id, label, description, colors }) => (
          <button
            key={id}
            type="button"
            aria-pressed={chosen === id}
            onClick={() => {
              // The variable outlives the dialog, while the state below redraws the marked style
              // now. Setting just one would lose either the memory or the highlight.
              last = id
              setChosen(id)
            }}
            className={cn(
              'rounded-lg border p-3 text-left hover:bg-accent',
              chosen === id && 'border-primary ring-1 ring-primary',
            )}
          >
            <span className="flex items-center justify-between font-medium">
              {label}
              <span className="flex gap-1">
                {colors.map((color) => (
                  <span
                    key={color}
                    className="size-3.5 rounded-full border border-foreground/15"
                    style={{ background: color }}
                  />
                ))}
              </span>
            </span>
            <span className="mt-1 block text-muted-foreground text-xs">{description}</span>
          </button>
        ))}
      </DialogBody>
      <DialogFooter>
        <DialogClose disabled={isRedesigning}>Cancel</DialogClose>
        <Button busy={isRedesigning} onClick={() => run(redesign)}>
          {isRedesigning ? 'Redesigning...' : `Redesign ${slides.length} Slides`}
        </Button>
      </DialogFooter>
    </Dialog>
  )
}
