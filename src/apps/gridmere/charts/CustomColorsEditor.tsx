import { Plus, X } from 'lucide-react'
import { type KeyboardEvent, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { ColorButton } from '#core/ui/ColorButton.tsx'
import { cn } from '#core/ui/cn.ts'
import { mostCustomColors, presetColors } from '#lib/charts/palettes.ts'

interface CustomColorsEditorProps {
  colors: readonly string[]
  onChange: (colors: string[]) => void
}

/** A palette of one's own: pressed to change, dragged or moved with the arrows to another place. */
export function CustomColorsEditor({ colors, onChange }: CustomColorsEditorProps) {
  const [open, setOpen] = useState<number>()
  const [dragged, setDragged] = useState<number>()
  const move = (from: number, to: number) => {
    if (from === to || to < 0 || to >= colors.length) return
    onChange(colors.toSpliced(from, 1).toSpliced(to, 0, colors[from]!))
    setOpen(undefined)
  }
  const followKeys = (event: KeyboardEvent<HTMLElement>, index: number) => {
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
    if (!step || !(event.ctrlKey || event.metaKey)) return
    event.preventDefault()
    move(index, index + step)
  }
  const current = open === undefined ? undefined : colors[open]
  const replace = (color: string) => onChange(colors.toSpliced(open!, 1, color))
  return (
    <fieldset aria-label="Custom Colors" className="flex flex-col gap-2">
      <div className="flex items-center justify-between">
        <span className="font-medium">Custom Colors</span>
        <Button
          variant="ghost"
          size="sm"
          disabled={colors.length >= mostCustomColors}
          onClick={() => onChange([...colors, presetColors[colors.length % presetColors.length]!])}
        >
          <Plus aria-hidden /> Add
        </Button>
      </div>
      {colors.length === 0 ? (
        <p className="text-muted-foreground text-xs">
          No custom colors. Click "Add" to create your palette.
        </p>
      ) : (
        <>
          <ul className="flex flex-wrap gap-2">
            {colors.map((color, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a colour may occur twice.
              <li key={index} className="group relative">
                <button
                  type="button"
                  draggable
                  aria-label={`Color ${index + 1}: ${color}`}
                  aria-expanded={open === index}
                  onClick={() => setOpen(open === index ? undefined : index)}
                  onKeyDown={(event) => followKeys(event, index)}
                  onDragStart={(event) => {
                    event.dataTransfer.effectAllowed = 'move'
                    setDragged(index)
                  }}
                  onDragEnd={() => setDragged(undefined)}
                  onDragOver={(event) => event.preventDefault()}
                  onDrop={(event) => {
                    event.preventDefault()
                    if (dragged !== undefined) move(dragged, index)
                  }}
                  style={{ background: color }}
                  className={cn(
                    'block size-8 rounded-md',
                    open === index && 'ring-2 ring-ring ring-offset-2 ring-offset-popover',
                    dragged === index && 'opacity-40',
                  )}
                />
                <button
                  type="button"
                  aria-label={`Remove color ${index + 1}`}
                  onClick={() => {
                    onChange(colors.toSpliced(index, 1))
                    setOpen(undefined)
                  }}
                  className="absolute -top-1.5 -right-1.5 grid size-4 place-items-center rounded-full border bg-card not-group-hover:out-of-sight"
                >
                  <X aria-hidden className="size-3" />
                </button>
              </li>
            ))}
          </ul>
          {current !== undefined && (
            <div className="flex w-fit flex-col gap-2 rounded-md border p-2">
              <div className="grid grid-cols-4 gap-1.5">
                {presetColors.map((color) => (
                  <button
                    key={color}
                    type="button"
                    aria-label={color}
                    onClick={() => {
                      replace(color)
                      setOpen(undefined)
                    }}
                    style={{ background: color }}
                    className="size-7 rounded-sm"
                  />
                ))}
              </div>
              <ColorButton
                label="Another color"
                value={current}
                onChange={replace}
                className="h-7 w-full rounded-sm"
              />
            </div>
          )}
          <p className="text-muted-foreground text-xs">
            Click a color to edit, or drag to reorder.
          </p>
        </>
      )}
    </fieldset>
  )
}
