import { type NodeViewProps, NodeViewWrapper } from '@tiptap/react'
import { Check, Pencil, Workflow } from 'lucide-react'
import { useDeferredValue, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Diagram } from './Diagram.tsx'

const example = 'flowchart LR\n  Idea --> Plan --> Launch'

/** A diagram with its source, which stays beside it while someone writes it. */
export function DiagramView({ node, editor, updateAttributes }: NodeViewProps) {
  const source = String(node.attrs.source ?? '')
  const [isEditing, setEditing] = useState(!source && editor.isEditable)
  /** One that a colleague puts in, or that was left empty, takes nobody's keys. */
  const [isAsked, setAsked] = useState(false)
  const drawn = useDeferredValue(source)
  return (
    <NodeViewWrapper className="group/diagram relative my-3" contentEditable={false}>
      {isEditing && (
        <div className="mb-3 rounded-lg border bg-card p-3">
          <div className="mb-2 flex items-center gap-1.5 font-medium">
            <Workflow aria-hidden className="size-4 text-muted-foreground" />
            <span className="flex-1">Diagram</span>
            {!source && (
              <Button
                variant="ghost"
                size="sm"
                onClick={() => updateAttributes({ source: example })}
              >
                Start from an example
              </Button>
            )}
            <Button variant="outline" size="sm" onClick={() => setEditing(false)}>
              <Check aria-hidden /> Done
            </Button>
          </div>
          <Textarea
            autoFocus={isAsked}
            aria-label="Diagram source"
            spellCheck={false}
            placeholder={example}
            value={source}
            onChange={({ target }) => updateAttributes({ source: target.value || null })}
            onKeyDown={(event) => {
              if (event.key === 'Escape') setEditing(false)
            }}
            className="font-mono text-xs"
          />
        </div>
      )}
      {drawn.trim() ? (
        <Diagram source={drawn} />
      ) : (
        !isEditing && <p className="m-0! text-muted-foreground">Empty diagram</p>
      )}
      {editor.isEditable && !isEditing && (
        <IconButton
          icon={Pencil}
          label="Edit diagram"
          size="icon-sm"
          onClick={() => {
            setAsked(true)
            setEditing(true)
          }}
          className="absolute top-1 right-1 bg-popover not-group-hover/diagram:out-of-sight"
        />
      )}
    </NodeViewWrapper>
  )
}
