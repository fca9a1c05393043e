/*
 * Shows the templates in a panel, narrowed by category, and hands over the shapes of the one that
 * is picked. A click passes the list straight to `onInsertTemplate`, without a position. A drag
 * carries the same list as JSON, so whoever takes the drop has to parse it and knows the point
 * itself.
 */
import { useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { BoardPanel } from '../panels/BoardPanel.tsx'
import { TemplateThumbnail } from './TemplateThumbnail.tsx'
import {
  boardTemplates,
  type TemplateShape,
  templateCategories,
  templateFormat,
} from './templates.ts'

interface TemplatesPanelProps {
  onClose: () => void
  onInsertTemplate: (elements: readonly TemplateShape[]) => void
}

/** Groups of shapes to begin with. */
export function TemplatesPanel({ onClose, onInsertTemplate }: TemplatesPanelProps) {
  // Undefined stands for all categories. 'All' is only a label and is turned back into undefined
  // on a click, since no template has it as its category.
  const [chosen, setChosen] = useState<string>()
  const shown = boardTemplates.filter(({ category }) => !chosen || category === chosen)
  return (
    <BoardPanel title="Templates" onClose={onClose}>
      <div className="-mx-3 mb-3 flex gap-1 overflow-x-auto px-3">
        {['All', ...templateCategories].map((name) => {
          const isOn = name === (chosen ?? 'All')
          return (
            <button
              key={name}
              type="button"
              aria-pressed={isOn}
              className={cn(
                'shrink-0 rounded-full border px-2.5 py-0.5 text-xs',
                isOn && 'border-primary bg-primary-tint text-primary',
              )}
              onClick={() => setChosen(name === 'All' ? undefined : name)}
            >
              {name}
            </button>
          )
        })}
      </div>
      <ul className="grid grid-cols-2 gap-2">
        {shown.map(({ id, name, category, elements }) => (
          <li key={id}>
            <button
              type="button"
              draggable
              className="w-full cursor-grab rounded-lg border p-2 text-left hover:bg-accent"
              onDragStart={({ dataTransfer }) => {
                // The data has to be set while the drag starts; later the browser no longer lets
                // it be written.
                dataTransfer.setData(templateFormat, JSON.stringify(elements))
                // A drop target that asks for a move instead of a copy gets no drop.
                dataTransfer.effectAllowed = 'copy'
              }}
              onClick={() => onInsertTemplate(elements)}
            >
              <TemplateThumbnail elements={elements} />
              <span className="mt-1.5 block truncate">{name}</span>
              <span className="block text-muted-foreground text-xs">{category}</span>
            </button>
          </li>
        ))}
      </ul>
    </BoardPanel>
  )
}
