/*
 * Shows a picture with four handles and crops it to the rectangle left between them. A pull or an
 * arrow key changes one state, the cut from each side in percent, and the dimmed frame, the
 * handles and the Crop button are all drawn from it. Nothing reaches the deck before Crop is
 * pressed: then the four cuts become a rectangle for cropPicture, and the dialog closes once that
 * has finished.
 */
import { useRef, useState } from 'react'
import { Picture } from '#core/stage/picture/Picture.tsx'
import { followMark } from '#core/stage/SelectionMarks.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { readText } from '#lib/read.ts'
import { useDeck } from './deckControl.ts'
import { cropPicture } from './editorPictures.ts'

/** In percent, from each side. */
type Cut = Record<'left' | 'top' | 'right' | 'bottom', number>
const none: Cut = { left: 0, top: 0, right: 0, bottom: 0 }
const sides = ['left', 'top', 'right', 'bottom'] as const
const opposite = { left: 'right', right: 'left', top: 'bottom', bottom: 'top' } as const

/** Cuts a picture at its edges. */
export function CropDialog({ id, onClose }: { id: string; onClose: () => void }) {
  const deck = useDeck()
  const element = deck.stage.element(id)
  const [cut, setCut] = useState(none)
  const box = useRef<HTMLDivElement>(null)
  const [isBusy, run] = useBusy()
  // The element can vanish while the dialog is open, for instance when a colleague deletes it. The
  // hooks stand above this return, so their order stays the same.
  if (!element) return null
  const press = (side: keyof Cut) => (event: React.PointerEvent) => {
    // Measured once at the press. The whole pull is reckoned against this box.
    const { left, top, width, height } = box.current!.getBoundingClientRect()
    followMark(
      event,
      ({ clientX, clientY }) => {
        // Where the pointer is, in percent of the box. In a box 400 wide, a pointer 300 from its
        // left gives 75; for the right side that is a cut of 25, since right and bottom count from
        // the far edge.
        const share =
          side === 'left' || side === 'right'
            ? (100 * (clientX - left)) / width
            : (100 * (clientY - top)) / height
        const wanted = side === 'left' || side === 'top' ? share : 100 - share
        // Works from the newest cut, as one press leads to many moves. With 30 cut at the opposite
        // side this one stops at 65, so at least 5 percent of the picture stays; a pointer outside
        // the box gives 0. The last callback below puts back the cut as it was at the press.
        setCut((now) => ({
          ...now,
          [side]: Math.max(0, Math.min(95 - now[opposite[side]], wanted)),
        }))
      },
      () => {},
      () => setCut(cut),
    )
  }
  // Each handle sits in the middle of its remaining edge: with 20 cut at the top and 10 at the
  // bottom, the side handles stand at 55, halfway between 20 and 90.
  const places = {
    left: {
      left: `${cut.left}%`,
      top: `${(cut.top + 100 - cut.bottom) / 2}%`,
      cursor: 'ew-resize',
    },
    right: {
      left: `${100 - cut.right}%`,
      top: `${(cut.top + 100 - cut.bottom) / 2}%`,
      cursor: 'ew-resize',
    },
    top: { top: `${cut.top}%`, left: `${(cut.left + 100 - cut.right) / 2}%`, cursor: 'ns-resize' },
    bottom: {
      top: `${100 - cut.bottom}%`,
      left: `${(cut.left + 100 - cut.right) / 2}%`,
      cursor: 'ns-resize',
    },
  }
  return (
    <Dialog
      open
      onOpenChange={onClose}
      title="Crop Image"
      description="Pull the edges. What is cut away is gone from the slide, also for whoever gets its file."
    >
      <DialogBody>
        <div ref={box} className="relative mx-auto w-fit select-none overflow-hidden">
          <Picture src={readText(element.content.src, '')} className="max-h-96 max-w-full" />
          <span
            className="pointer-events-none absolute border-2 border-primary"
            style={{
              left: `${cut.left}%`,
              top: `${cut.top}%`,
              right: `${cut.right}%`,
              bottom: `${cut.bottom}%`,
              boxShadow: '0 0 0 100vmax rgb(0 0 0 / 0.55)',
            }}
          />
          {sides.map((side) => (
            <button
              key={side}
              type="button"
              aria-label={`Cut at the ${side}`}
              onPointerDown={press(side)}
              onKeyDown={({ key }) => {
                const by = { ArrowRight: 1, ArrowUp: 1, ArrowLeft: -1, ArrowDown: -1 }[key]
                // Other keys give undefined and keep their usual effect, such as Tab.
                if (!by) return
                // The same limits as for a pull.
                const next = Math.max(0, Math.min(95 - cut[opposite[side]], cut[side] + by))
                setCut({ ...cut, [side]: next })
              }}
              className="absolute size-5 rounded-full border-2 border-white bg-primary-fill"
              style={{ ...places[side], translate: '-50% -50%' }}
            />
          ))}
        </div>
      </DialogBody>
      <DialogFooter>
        <DialogClose>Cancel</DialogClose>
        <Button
          busy={isBusy}
          disabled={sides.every((side) => cut[side] === 0)}
          onClick={() =>
            run(async () => {
              // Cuts of 10 at the left and 20 at the right become x 10 and width 70.
              const { left: x, top: y, right, bottom } = cut
              await cropPicture(deck, id, {
                x,
                y,
                width: 100 - x - right,
                height: 100 - y - bottom,
              })
              // Not reached when the crop fails, so the dialog stays open with its cut.
              onClose()
            })
          }
        >
          Crop
        </Button>
      </DialogFooter>
    </Dialog>
  )
}
