import { type NodeViewProps, NodeViewWrapper } from '@tiptap/react'
import { Sigma } from 'lucide-react'
import { useRef, useState } from 'react'
import { Input } from '#core/ui/Input.tsx'
import { Formula } from './Formula.tsx'

export function EquationView({ node, editor, updateAttributes }: NodeViewProps) {
  const latex = String(node.attrs.latex ?? '')
  const [isEditing, setEditing] = useState(!latex && editor.isEditable)
  const [typed, setTyped] = useState(latex)
  /** One that a colleague puts in, or that was left empty, takes nobody's keys. */
  const [isAsked, setAsked] = useState(false)
  /** Enter and Escape take the field away, and its loss of focus must not count once more. */
  const isOver = useRef(false)

  const edit = () => {
    if (!editor.isEditable) return
    isOver.current = false
    setTyped(latex)
    setAsked(true)
    setEditing(true)
  }
  const commit = () => {
    if (isOver.current || !typed.trim()) return
    isOver.current = true
    updateAttributes({ latex: typed })
    setEditing(false)
  }
  const cancel = () => {
    isOver.current = true
    setTyped(latex)
    setEditing(false)
  }
  if (isEditing) {
    return (
      <NodeViewWrapper className="my-3 rounded-lg border bg-card p-3" contentEditable={false}>
        <p className="m-0! mb-2! flex items-center gap-1.5 font-medium">
          <Sigma aria-hidden className="size-4 text-muted-foreground" /> LaTeX Equation
        </p>
        <Input
          autoFocus={isAsked}
          aria-label="LaTeX Equation"
          placeholder="E = mc^2"
          value={typed}
          onValueChange={setTyped}
          onBlur={commit}
          onKeyDown={(event) => {
            if (event.key === 'Enter') commit()
            else if (event.key === 'Escape') cancel()
            else return
            event.preventDefault()
            event.stopPropagation()
            if (isOver.current) editor.commands.focus()
          }}
          className="font-mono"
        />
        <p className="m-0! mt-1.5! text-muted-foreground text-xs">
          Press Enter to render, Escape to cancel
        </p>
      </NodeViewWrapper>
    )
  }
  return (
    <NodeViewWrapper className="my-3" contentEditable={false}>
      <button
        type="button"
        disabled={!editor.isEditable}
        aria-label={latex ? `Equation ${latex}` : 'Empty equation'}
        onClick={edit}
        className="block w-full rounded-lg px-2 py-1 enabled:hover:bg-muted"
      >
        {latex ? (
          <Formula latex={latex} />
        ) : (
          <span className="text-muted-foreground">Click to write an equation</span>
        )}
      </button>
    </NodeViewWrapper>
  )
}
