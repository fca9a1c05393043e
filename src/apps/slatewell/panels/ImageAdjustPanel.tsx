import { ImagePlus, Trash2 } from 'lucide-react'
import { useRef } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Slider } from '#core/ui/Slider.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { toast } from '#core/ui/toast.tsx'
import { readFilled } from '#lib/read.ts'
import { useBoard } from '../board/boardContext.ts'
import { imageFits, imageLook } from '../elements/EllipseImage.tsx'
import type { BoardElement } from '../records/elements.ts'
import { uploadBoardImage } from '../records/pictures.ts'
import { PropertySection } from './PropertiesPanel.tsx'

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
  const file = useRef<HTMLInputElement>(null)
  const hasImage = readFilled(content.imageUrl) !== undefined
  const look = imageLook(content)
  const merge = (change: object) => board.update(id, { content: { ...content, ...change } })
  const take = async (chosen: File | undefined) => {
    if (!chosen) return
    const { board: row } = board.lists()
    try {
      merge({ imageUrl: await uploadBoardImage(chosen, row.id, row.workspace_id) })
    } catch (error) {
      toast.error('Failed to upload image', { description: (error as Error).message })
    }
  }
  const remove = () =>
    board.update(id, {
      content: Object.fromEntries(
        Object.entries(content).filter(([key]) => !imageKeys.includes(key)),
      ),
    })
  const slider = (
    key: string,
    label: string,
    value: number,
    min: number,
    max: number,
    step = 1,
  ) => (
    <Field label={label}>
      <Slider
        aria-label={label}
        {...{ min, max, step, value }}
        onValueChange={(next) => merge({ [key]: next })}
      />
    </Field>
  )
  return (
    <PropertySection title="Picture" defaultOpen={hasImage}>
      <div className="flex gap-2">
        <Button variant="outline" size="sm" onClick={() => file.current?.click()}>
          <ImagePlus aria-hidden /> {hasImage ? 'Change' : 'Add Image'}
        </Button>
        {hasImage && (
          <Button variant="ghost" size="sm" onClick={remove}>
            <Trash2 aria-hidden /> Remove
          </Button>
        )}
      </div>
      <input
        ref={file}
        type="file"
        hidden
        accept="image/*"
        onChange={({ target }) => {
          void take(target.files?.[0])
          target.value = ''
        }}
      />
      {hasImage && (
        <>
          <PositionPad posX={look.posX} posY={look.posY} onChange={(place) => merge(place)} />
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
            label="Mirror"
            checked={look.isFlippedX}
            onCheckedChange={(imageFlipX) => merge({ imageFlipX })}
          />
        </>
      )}
    </PropertySection>
  )
}

interface PositionPadProps {
  posX: number
  posY: number
  onChange: (place: { imagePosX: number; imagePosY: number }) => void
}

/** Which part of a picture is in the middle. */
function PositionPad({ posX, posY, onChange }: PositionPadProps) {
  const press = (event: React.PointerEvent<HTMLElement>) => {
    const { left, top, width, height } = event.currentTarget.getBoundingClientRect()
    const share = (at: number, from: number, size: number) =>
      Math.round(Math.min(100, Math.max(0, ((at - from) / size) * 100)))
    const report = ({ clientX, clientY }: { clientX: number; clientY: number }) =>
      onChange({ imagePosX: share(clientX, left, width), imagePosY: share(clientY, top, height) })
    report(event)
    const end = () => {
      removeEventListener('pointermove', report)
      removeEventListener('pointerup', end)
    }
    addEventListener('pointermove', report)
    addEventListener('pointerup', end)
  }
  return (
    <div
      className="relative h-24 cursor-crosshair touch-none rounded-md border bg-muted"
      onPointerDown={press}
    >
      <span
        className="pointer-events-none absolute size-3 -translate-1/2 rounded-full border-2 border-primary bg-background"
        style={{ left: `${posX}%`, top: `${posY}%` }}
      />
    </div>
  )
}
