/*
 * Offers the ways to begin a board as cards, filtered by category, each with a picture of what it
 * will hold. The cards come from boardStarts, and the matching entry of boardTemplates supplies
 * the shapes for the picture. Choosing a card closes the dialog and calls one of two callbacks.
 * The dialog itself creates nothing; that is left to whoever opens it.
 */
import { ArrowRight, Plus, Sparkles } from 'lucide-react'
import { useMemo, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { toConnectorView } from '../records/connectors.ts'
import { rowsOf } from '../templates/startBoard.ts'
import { boardTemplates, type TemplateShape } from '../templates/templates.ts'
import { boardStarts, startCategories } from './boardStarts.ts'
import { FittedDrawing } from './FittedDrawing.tsx'

interface NewBoardDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  /**
   * Called for the start with the id "blank"; every other start goes to onCreateFromTemplate.
   */
  onCreateBlank: () => void
  onCreateFromTemplate: (id: string, title: string, aiPrompt: string | undefined) => void
}

/**
 * In pixels. The coloured ground and the drawing on it both use this height, so the drawing fills
 * its ground exactly.
 */
const pictureHeight = 136

/** A template as its board will begin. */
function TemplatePicture({ shapes }: { shapes: readonly TemplateShape[] }) {
  // Kept as long as the shapes are the same, because FittedDrawing reckons its view anew whenever
  // it gets another elements array. Connectors have to pass through toConnectorView, as the
  // drawing takes their view and not their rows.
  const drawn = useMemo(() => {
    const { elements, connectors } = rowsOf(shapes, '', '')
    return { elements, connectors: connectors.map(toConnectorView) }
  }, [shapes])
  return <FittedDrawing {...drawn} isSketchy={false} height={pictureHeight} />
}

/** An empty board, or one that has begun already. */
export function NewBoardDialog({
  open,
  onOpenChange,
  onCreateBlank,
  onCreateFromTemplate,
}: NewBoardDialogProps) {
  // Belongs to the dialog component and not to its content, so the chosen category outlasts
  // closing for as long as the component stays mounted.
  const [category, setCategory] = useState<string>('all')
  // The blank start has no category of its own and is let through by its id, so it stands under
  // every filter. "plan" therefore shows the blank board and the templates of that group.
  const shown = boardStarts.filter(
    (start) => category === 'all' || start.id === 'blank' || start.category === category,
  )
  return (
    <Dialog open={open} onOpenChange={onOpenChange} size="xl" title="Create New Board">
      <DialogBody className="pb-5">
        <div className="flex flex-wrap gap-1">
          {startCategories.map(({ id, label }) => (
            <button
              key={id}
              type="button"
              aria-pressed={category === id}
              className={cn(
                'rounded-full border px-3 py-1 text-xs',
                category === id && 'border-primary bg-primary-tint text-primary',
              )}
              onClick={() => setCategory(id)}
            >
              {label}
            </button>
          ))}
        </div>
        <ul className="grid grid-cols-2 gap-3 sm:grid-cols-3">
          {shown.map(({ id, title, description, bgGradient, aiPrompt }, i) => {
            // Without a template of this id, as with the blank board, the card shows a plus
            // instead of a drawing and keeps the colours of the current theme.
            const template = boardTemplates.find((each) => each.id === id)
            return (
              <li key={id} className="animate-rise" style={{ animationDelay: `${i * 0.03}s` }}>
                <button
                  type="button"
                  className="group flex h-full w-full flex-col overflow-hidden rounded-xl border text-left transition-transform hover:-translate-y-0.5 hover:shadow-popover"
                  onClick={() => {
                    // Closes before anything is created, so the dialog doesn't wait for the new
                    // board and the same card can't be pressed again meanwhile.
                    onOpenChange(false)
                    if (id === 'blank') onCreateBlank()
                    else onCreateFromTemplate(id, title, aiPrompt)
                  }}
                >
                  <span
                    // The drawings have the colours of paper.
                    className={cn('grid w-full place-items-center', template && 'light')}
                    style={{ background: bgGradient, height: pictureHeight }}
                  >
                    {template ? (
                      <TemplatePicture shapes={template.elements} />
                    ) : (
                      <Plus aria-hidden className="size-7 text-muted-foreground" />
                    )}
                  </span>
                  <span className="flex-1 p-3">
                    <span className="flex items-center gap-1 font-medium">
                      {title}
                      {aiPrompt && <Sparkles aria-hidden className="size-3 text-primary" />}
                      <ArrowRight
                        aria-hidden
                        className="ml-auto size-3.5 opacity-0 group-hover:opacity-60"
                      />
                    </span>
                    <span className="mt-0.5 line-clamp-2 text-muted-foreground text-xs">
                      {description}
                    </span>
                  </span>
                </button>
              </li>
            )
          })}
        </ul>
      </DialogBody>
    </Dialog>
  )
}
