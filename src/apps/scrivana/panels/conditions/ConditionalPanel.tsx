import type { Editor } from '@tiptap/core'
import { useEditorState } from '@tiptap/react'
import { Eye, EyeOff, Split } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import {
  type Condition,
  type ConditionOperator,
  conditionOf,
  conditionOperators,
  holds,
} from '#lib/richText/fillIn.ts'
import { walkDoc } from '#lib/richText/walkDoc.ts'
import { useOpenDocument } from '../../frame/openDocument.ts'
import { useScrivanaOverlayContext } from '../../frame/overlayContext.ts'
import type { OverlayProps } from '../../frame/panels.ts'
import { SidePanel } from '../../frame/SidePanel.tsx'
import { useUsedVariables } from './useUsedVariables.ts'
import { variableLabel } from './VariableField.tsx'

const empty: Condition = { variable: '', operator: 'equals', value: '' }

const asksForValue = ({ operator }: Condition) => !['empty', 'not_empty'].includes(operator)

const inWords = (condition: Condition) => {
  const { label } = conditionOperators.find(({ value }) => value === condition.operator)!
  const value = asksForValue(condition) ? ` “${condition.value}”` : ''
  return `${variableLabel(condition.variable) || '…'} ${label}${value}`
}

/** Parts of the text that are there only while a variable fits. */
export default function ConditionalPanel({ onClose }: OverlayProps) {
  const { editor, content, isEditable, values } = useOpenDocument()
  const { conditionalPreview, setConditionalPreview } = useScrivanaOverlayContext()
  return (
    <SidePanel title="Conditional Content" onClose={onClose} className="w-72">
      <div className="flex flex-col gap-4 p-1">
        <Switch
          label="Preview"
          description="The text as its readers get it"
          checked={conditionalPreview}
          onCheckedChange={setConditionalPreview}
        />
        {editor && isEditable && <ConditionForm editor={editor} />}
        <ConditionList
          editor={editor}
          conditions={conditionsIn(content())}
          isShown={(condition) => holds(condition, values)}
        />
      </div>
    </SidePanel>
  )
}

interface PlacedCondition extends Condition {
  position: number
}

function conditionsIn(document: Parameters<typeof walkDoc>[0]): PlacedCondition[] {
  const found: PlacedCondition[] = []
  walkDoc(document, (node, { position }) => {
    if (node.type === 'conditional') found.push({ ...conditionOf(node), position })
  })
  return found
}

/** Sets the condition around the cursor, or puts one around the selected blocks. */
function ConditionForm({ editor }: { editor: Editor }) {
  const { content, variables, values } = useOpenDocument()
  const used = useUsedVariables(editor, content)
  const names = [...new Set([...used, ...Object.keys(variables), ...Object.keys(values)])]
  const current = useEditorState({
    editor,
    selector: ({ editor: { isActive, getAttributes } }) =>
      isActive.call(editor, 'conditional')
        ? conditionOf({ type: 'conditional', attrs: getAttributes.call(editor, 'conditional') })
        : null,
  })
  const [condition, setCondition] = useState(empty)
  const currentKey = JSON.stringify(current)
  useEffect(() => {
    const around = JSON.parse(currentKey) as Condition | null
    if (around) setCondition(around)
  }, [currentKey])
  const change = (next: Partial<Condition>) => {
    const changed = { ...condition, ...next }
    setCondition(changed)
    if (current) editor.commands.updateAttributes('conditional', changed)
  }
  return (
    <section aria-label="Condition" className="flex flex-col gap-3 border-t pt-3">
      <p className="text-muted-foreground text-xs">
        {current
          ? 'The part at the cursor is shown if'
          : 'Select the paragraphs that should depend on a variable. Show them if'}
      </p>
      <Field label="Variable">
        <Select
          className="w-full"
          placeholder={names.length > 0 ? 'Choose…' : 'Add a variable first'}
          disabled={names.length === 0}
          value={condition.variable || null}
          options={names.map((name) => ({ value: name, label: variableLabel(name) }))}
          onValueChange={(variable) => change({ variable })}
        />
      </Field>
      <Select<ConditionOperator>
        aria-label="Operator"
        className="w-full"
        value={condition.operator}
        options={[...conditionOperators]}
        onValueChange={(operator) => change({ operator })}
      />
      {asksForValue(condition) && (
        <Input
          aria-label="Value"
          placeholder="Value"
          value={condition.value}
          onValueChange={(value) => change({ value })}
        />
      )}
      {current ? (
        <Button variant="outline" onClick={() => editor.chain().focus().lift('conditional').run()}>
          Show always
        </Button>
      ) : (
        <Button
          disabled={!condition.variable}
          onClick={() =>
            editor
              .chain()
              .focus()
              .wrapIn('conditional', { ...condition })
              .run()
          }
        >
          Apply to selection
        </Button>
      )}
    </section>
  )
}

interface ConditionListProps {
  editor: Editor | undefined
  conditions: PlacedCondition[]
  isShown: (condition: Condition) => boolean
}

function ConditionList({ editor, conditions, isShown }: ConditionListProps) {
  if (conditions.length === 0) {
    return (
      <EmptyHint
        icon={Split}
        title="No conditions yet"
        hint="One document then serves several cases."
      />
    )
  }
  return (
    <section aria-label="In this document" className="border-t pt-3">
      <h3 className="mb-1.5 font-medium text-muted-foreground text-xs">In this document</h3>
      <ul className="-mx-1 flex flex-col">
        {conditions.map((condition) => {
          const Icon = isShown(condition) ? Eye : EyeOff
          return (
            <li key={condition.position}>
              <button
                type="button"
                disabled={!editor}
                onClick={() =>
                  editor
                    ?.chain()
                    .focus()
                    .setTextSelection(condition.position + 2)
                    .scrollIntoView()
                    .run()
                }
                className="flex w-full items-start gap-2 rounded-md px-2 py-1.5 text-left enabled:hover:bg-accent"
              >
                <Icon
                  aria-label={isShown(condition) ? 'Shown' : 'Left out'}
                  className="mt-0.5 size-4 shrink-0 text-muted-foreground"
                />
                {inWords(condition)}
              </button>
            </li>
          )
        })}
      </ul>
    </section>
  )
}
