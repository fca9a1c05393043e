import { Plus, Variable } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { useOpenDocument } from '../../frame/openDocument.ts'
import { useScrivanaOverlayContext } from '../../frame/overlayContext.ts'
import { useUsedVariables } from './useUsedVariables.ts'
import { VariableField } from './VariableField.tsx'

const asName = (text: string) =>
  text
    .trim()
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, '_')
    .replace(/^_+|_+$/g, '')

const textOf = (value: unknown) => (value === undefined || value === null ? '' : String(value))

/** What the text leaves open: filled in here once, it stands wherever the text names it. */
export default function VariablesPanel() {
  const { editor, content, isEditable, variables, given, values, changeVariables } =
    useOpenDocument()
  const { conditionalPreview, setConditionalPreview } = useScrivanaOverlayContext()
  const used = useUsedVariables(editor, content)
  const [typed, setTyped] = useState('')
  const others = Object.keys(variables).filter((name) => !used.includes(name))
  const names = [...used, ...others]
  const filled = used.filter((name) => textOf(values[name]).trim()).length

  const insert = (variableName: string) =>
    editor?.chain().focus().insertContent({ type: 'variable', attrs: { variableName } }).run()
  // A failure was told, and the field shows what is stored.
  const store = (next: typeof variables) => changeVariables(next).catch(() => {})
  const add = async () => {
    const name = asName(typed)
    if (!name) return
    if (!names.includes(name)) await store({ ...variables, [name]: '' })
    insert(name)
    setTyped('')
  }
  return (
    <div className="flex flex-col gap-4">
      <Switch
        label="Show values in the text"
        checked={conditionalPreview}
        onCheckedChange={setConditionalPreview}
      />
      {used.length > 0 && (
        <p className="text-muted-foreground text-xs tabular-nums">
          {filled} of {used.length} filled in
        </p>
      )}
      {names.length === 0 && (
        <EmptyHint
          icon={Variable}
          title="No variables yet"
          hint="For names, dates and amounts that change from one document to the next."
        />
      )}
      {names.map((name) => (
        <VariableField
          key={name}
          name={name}
          value={textOf(variables[name])}
          usual={textOf(variables[name]) ? '' : textOf(values[name])}
          disabled={!isEditable || given.includes(name)}
          onChange={(value) => store({ ...variables, [name]: value })}
          onInsert={editor && isEditable ? () => insert(name) : undefined}
          onRemove={
            isEditable && others.includes(name) && !given.includes(name)
              ? () => {
                  const { [name]: _, ...rest } = variables
                  store(rest)
                }
              : undefined
          }
        />
      ))}
      {isEditable && editor && (
        <form
          aria-label="New variable"
          className="flex gap-2 border-t pt-4"
          onSubmit={(event) => {
            event.preventDefault()
            add()
          }}
        >
          <Input
            aria-label="Name of the new variable"
            placeholder="New variable"
            value={typed}
            onValueChange={setTyped}
          />
          <Button type="submit" variant="outline" disabled={!asName(typed)}>
            <Plus aria-hidden /> Insert
          </Button>
        </form>
      )}
    </div>
  )
}
