/*
 * Edits the picture settings kept in an ellipse's content: which image, where it sits, its size,
 * turn, fit and mirroring. Pulls on the sliders and the position pad are shown through the stage's
 * live patches and become a board update only when they end, while the select and the switches
 * update at once. A picture is uploaded first and its address stored afterwards, against the
 * element as it stands by then.
 */
import { ImagePlus, Trash2 } from 'lucide-react'
import { type ReactNode, useRef, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { toast } from '#core/ui/toast.tsx'
import { readFilled } from '#lib/read.ts'
import { useBoard } from '../board/boardContext.ts'
import { imageFits, imageLook } from '../elements/EllipseImage.tsx'
import type { BoardElement } from '../records/elements.ts'
import { uploadBoardImage } from '../records/pictures.ts'
import { PropertySection, StyleSlider } from './PropertiesPanel.tsx'

/**
 * Everything that Remove takes out of the content. A picture setting added to this panel has to be
 * listed here too, or it stays behind and applies to the next picture.
 */
const imageKeys = [
  'imageUrl',
  'imagePosX',
  'imagePosY',
  'imageScale',
  'imageRotation',
  'imageFlipX',
  'imageFlipY',
  'imageFit',
]

/** The picture within an ellipse, and how it lies there. */
export function ImageAdjustPanel({ element }: { element: BoardElement }) {
  const board = useBoard()
  const { id, content } = element
  // Decides whether the section starts open and whether the controls below the buttons appear at
  // all.
  const hasImage = readFilled(content.imageUrl) !== undefined
  const look = imageLook(content)
  // Spreads the change over the whole content, so text and other keys of the ellipse go along
  // unchanged.
  const merge = (change: object) => board.update(id, { content: { ...content, ...change } })
  /** In the middle of a pull: one pull is one change. */
  const preview = (change: object) =>
    board.stage.live.patch(new Map([[id, { content: { ...content, ...change } }]]))
  // The saved value is written before the live patch is cleared. The other way round, the picture
  // could fall back to its old look between the two steps.
  const settle = (change: object) => {
    merge(change)
    board.stage.live.clear()
  }
  // Builds a content without the picture keys instead of setting them to empty values; the rest of
  // the content is kept.
  const remove = () =>
    board.update(id, {
      content: Object.fromEntries(
        Object.entries(content).filter(([key]) => !imageKeys.includes(key)),
      ),
    })
  // The key names the content entry that both the preview and the final change write, so the two
  // cannot end up on different settings.
  const slider = (
    key: string,
    label: string,
    value: number,
    min: number,
    max: number,
    step = 1,
  ) => (
    <Field label={label}>
      <StyleSlider
        {...{ label, min, max, step, value }}
        onPreview={(next) => preview({ [key]: next })}
        onChange={(next) => settle({ [key]: next })}
      />
    </Field>
  )
  return (
    <PropertySection title="Picture" defaultOpen={hasImage}>
      <div className="flex gap-2">
        <EllipseImageButton element={element}>
          {(choose) => (
            <Button variant="outline" size="sm" onClick={choose}>
              <ImagePlus aria-hidden /> {hasImage ? 'Change' : 'Add Image'}
            </Button>
          )}
        </EllipseImageButton>
        {hasImage && (
          <Button variant="ghost" size="sm" onClick={remove}>
            <Trash2 aria-hidden /> Remove
          </Button>
        )}
      </div>
      {hasImage && (
        <>
          <PositionPad posX={look.posX} posY={look.posY} onPreview={preview} onChange={settle} />
          {slider('imageScale', 'Size', look.scale, 0.5, 4, 0.05)}
          {slider('imageRotation', 'Rotation', look.rotation, 0, 359)}
          <Field label="Fills">
            <Select
              options={imageFits.map((value) => ({ value, label: value }))}
              value={look.fit}
              onValueChange={(imageFit) => merge({ imageFit })}
            />
          </Field>
          <Switch
            label="Mirror sideways"
            checked={look.isFlippedX}
            onCheckedChange={(imageFlipX) => merge({ imageFlipX })}
          />
          <Switch
            label="Mirror upside down"
            checked={look.isFlippedY}
            onCheckedChange={(imageFlipY) => merge({ imageFlipY })}
          />
        </>
      )}
    </PropertySection>
  )
}

interface EllipseImageButtonProps {
  element: BoardElement
  /**
   * The caller draws its own control and gets the function that opens the file dialog; the hidden
   * input stays in here.
   */
  children: (choose: () => void) => ReactNode
}

/** A button that asks for the picture of an ellipse. */
export function EllipseImageButton({ element: { id }, children }: EllipseImageButtonProps) {
  const board = useBoard()
  const file = useRef<HTMLInputElement>(null)
  const take = async (chosen: File | undefined) => {
    // No file means there is nothing to upload.
    if (!chosen) return
    const { board: row } = board.lists()
    try {
      const imageUrl = await uploadBoardImage(chosen, row.id, row.workspace_id)
      // What was written in it in the meantime stays.
      const now = board.stage.element(id)
      // The element is looked up again after the upload, since its content may have changed while
      // waiting. If it is no longer there, nothing is updated.
      if (now) board.update(id, { content: { ...now.content, imageUrl } })
    } catch (error) {
      // A failure in the upload or in the update after it ends here as a message, so the unawaited
      // call leaves no unhandled rejection.
      toast.error('Failed to upload image', { description: (error as Error).message })
    }
  }
  return (
    <>
      {children(() => file.current?.click())}
      <input
        ref={file}
        type="file"
        hidden
        accept="image/*"
        onChange={({ target }) => {
          void take(target.files?.[0])
          // Clearing the input lets the same file be chosen twice in a row, as the browser reports
          // no change for an equal value. The chosen file has already been handed over by then.
          target.value = ''
        }}
      />
    </>
  )
}

/**
 * Uses the names of the content keys, so a place can be merged into the content as it is. Both are
 * percentages from 0 to 100.
 */
type Place = { imagePosX: number; imagePosY: number }

interface PositionPadProps {
  posX: number
  posY: number
  onPreview: (place: Place) => void
  onChange: (place: Place) => void
}

/** Which part of a picture is in the middle. */
function PositionPad({ posX, posY, onPreview, onChange }: PositionPadProps) {
  // Holds the place during a pull and is undefined otherwise, when the dot follows the saved
  // position.
  const [pulled, setPulled] = useState<Place>()
  const press = (event: React.PointerEvent<HTMLElement>) => {
    // Measured once at the press, so the whole pull is reckoned against the same box.
    const { left, top, width, height } = event.currentTarget.getBoundingClientRect()
    // Turns a pointer position into a whole percentage of the pad. On a pad that starts at 100 and
    // is 200 wide, a pointer at 150 gives 25, and one at 400 gives 150, which is held to 100.
    const share = (at: number, from: number, size: number) =>
      Math.round(Math.min(100, Math.max(0, ((at - from) / size) * 100)))
    let place: Place
    const report = ({ clientX, clientY }: { clientX: number; clientY: number }) => {
      place = { imagePosX: share(clientX, left, width), imagePosY: share(clientY, top, height) }
      setPulled(place)
      onPreview(place)
    }
    // The press itself counts as the first report. A click without a move therefore sets a place,
    // and place has a value before end can read it.
    report(event)
    // Takes off all three listeners before reporting the final place. A cancelled pointer ends
    // here as well and keeps the last place reported.
    const end = () => {
      removeEventListener('pointermove', report)
      removeEventListener('pointerup', end)
      removeEventListener('pointercancel', end)
      setPulled(undefined)
      onChange(place)
    }
    // Listening on the window rather than the pad lets the pull go on when the pointer leaves the
    // pad.
    addEventListener('pointermove', report)
    addEventListener('pointerup', end)
    addEventListener('pointercancel', end)
  }
  return (
    <div
      className="relative h-24 cursor-crosshair touch-none rounded-md border bg-muted"
      onPointerDown={press}
    >
      <span
        className="pointer-events-none absolute size-3 -translate-1/2 rounded-full border-2 border-primary bg-background"
        style={{ left: `${pulled?.imagePosX ?? posX}%`, top: `${pulled?.imagePosY ?? posY}%` }}
      />
    </div>
  )
}
