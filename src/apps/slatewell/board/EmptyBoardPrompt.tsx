/*
 * Offers buttons for adding a first element, importing, generating and starting from a template.
 * It holds no state: what a press does is decided by the callbacks passed in, and whether the
 * board is empty is for the parent to judge.
 */
import { FileUp, Shapes, Sparkles, StickyNote, Type } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { TemplateThumbnail } from '../templates/TemplateThumbnail.tsx'
import { boardTemplates } from '../templates/templates.ts'

/**
 * Ids of the templates offered here. They act as a filter on `boardTemplates`, so the order on
 * screen is the order of that list, not of this one, and an id without a template simply yields no
 * button.
 */
const quick = ['mind-map', 'brainstorm', 'kanban', 'retro', 'process', 'timeline']

/**
 * The two optional callbacks also decide what is shown: without `onAIGenerate` its button is left
 * out, and without `onInsertTemplate` the whole template section with its heading.
 */
interface EmptyBoardPromptProps {
  onAddShape: () => void
  onAddText: () => void
  onAddSticky: () => void
  onImportJSON: () => void
  onAIGenerate?: () => void
  onInsertTemplate?: (id: string) => void
}

/** The first steps on an empty board. */
export function EmptyBoardPrompt(props: EmptyBoardPromptProps) {
  const { onAddShape, onAddText, onAddSticky, onImportJSON, onAIGenerate, onInsertTemplate } = props
  // The outer box covers its whole container but lets the pointer through, so presses beside the
  // prompt reach what lies below. The inner box turns the pointer on again; without that no button
  // here would work.
  return (
    <div className="pointer-events-none absolute inset-0 z-10 grid place-items-center p-4 pb-20 max-sm:pr-16">
      <div className="pointer-events-auto max-w-lg animate-rise text-center [animation-delay:300ms]">
        <h2 className="font-semibold text-lg">Start creating</h2>
        <p className="mt-1 text-muted-foreground">Add elements or pick a template to get started</p>
        <div className="mt-4 flex flex-wrap justify-center gap-1.5">
          <Button variant="outline" size="sm" onClick={onAddShape}>
            <Shapes aria-hidden /> Shape
          </Button>
          <Button variant="outline" size="sm" onClick={onAddText}>
            <Type aria-hidden /> Text
          </Button>
          <Button variant="outline" size="sm" onClick={onAddSticky}>
            <StickyNote aria-hidden /> Sticky
          </Button>
          <Button variant="outline" size="sm" onClick={onImportJSON}>
            <FileUp aria-hidden /> Import
          </Button>
          {onAIGenerate && (
            <Button size="sm" onClick={onAIGenerate}>
              <Sparkles aria-hidden /> AI Generate
            </Button>
          )}
        </div>
        {onInsertTemplate && (
          <>
            <p className="mt-6 mb-3 flex items-center gap-3 text-muted-foreground text-xs before:h-px before:flex-1 before:bg-border after:h-px after:flex-1 after:bg-border">
              Quick Templates
            </p>
            <div className="grid grid-cols-3 gap-2">
              {boardTemplates
                .filter(({ id }) => quick.includes(id))
                .map(({ id, name, elements }) => (
                  <button
                    key={id}
                    type="button"
                    className="rounded-lg border bg-card p-2 hover:bg-accent"
                    onClick={() => onInsertTemplate(id)}
                  >
                    <TemplateThumbnail elements={elements} />
                    <span className="mt-1 block truncate text-xs">{name}</span>
                  </button>
                ))}
            </div>
          </>
        )}
      </div>
    </div>
  )
}
