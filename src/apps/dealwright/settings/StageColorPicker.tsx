/*
 * Offers a fixed palette behind a small button that shows the current colour. The palette is
 * shared: sources and new stages pick their first colour from it by index, so its order and length
 * decide which colours they get.
 */
import { useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { Popover } from '#core/ui/Popover.tsx'

/** The colours that stages can have. */
export const stageColors = [
  '#64748b',
  '#ef4444',
  '#f97316',
  '#f59e0b',
  '#eab308',
  '#84cc16',
  '#10b981',
  '#14b8a6',
  '#06b6d4',
  '#3b82f6',
  '#6366f1',
  '#8b5cf6',
  '#d946ef',
  '#ec4899',
]

interface StageColorPickerProps {
  /**
   * The stage's name, used for the label that screen readers get.
   */
  stage: string
  /**
   * Compared with the palette as plain text; a colour that isn't in it, or is written in capitals,
   * leaves no swatch marked.
   */
  color: string
  onSelect: (color: string) => void
}

/** A stage's colour, which opens the others beside it. */
export function StageColorPicker({ stage, color, onSelect }: StageColorPickerProps) {
  // The popover is controlled from here so that choosing a colour can close it.
  const [isOpen, setOpen] = useState(false)
  return (
    <Popover
      open={isOpen}
      onOpenChange={setOpen}
      side="right"
      title="Stage Color"
      trigger={
        <button
          type="button"
          aria-label={`Colour of ${stage}`}
          className="finger-room size-5 shrink-0 rounded-sm"
          style={{ background: color }}
        />
      }
    >
      <div className="grid grid-cols-7 gap-1.5">
        {stageColors.map((each) => (
          <button
            key={each}
            type="button"
            aria-label={each}
            aria-pressed={each === color}
            onClick={() => {
              // Reports the choice even when it is the current colour; storing it is up to the
              // caller.
              onSelect(each)
              setOpen(false)
            }}
            style={{ background: each }}
            className={cn(
              'size-5 rounded-sm',
              each === color && 'ring-2 ring-ring ring-offset-2 ring-offset-popover',
            )}
          />
        ))}
      </div>
    </Popover>
  )
}
