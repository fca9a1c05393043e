import { CornerDownLeft, Trash2 } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'

interface VariableFieldProps {
  name: string
  value: string
  /** What stands there while nothing is entered, such as a recipient's name. */
  usual: string
  disabled: boolean
  onChange: (value: string) => void
  onInsert?: () => void
  /** For a variable that the text doesn't use. */
  onRemove?: () => void
}

const pause = 600

/** "client_name" as people read it. */
export const variableLabel = (name: string) => {
  const words = name.replaceAll('_', ' ').trim()
  return words.charAt(0).toUpperCase() + words.slice(1)
}

/** One variable's value, stored when its writer pauses or leaves. */
export function VariableField({
  name,
  value,
  usual,
  disabled,
  onChange,
  onInsert,
  onRemove,
}: VariableFieldProps) {
  const [typed, setTyped] = useState<string>()
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const latest = useRef({ typed, value, onChange })
  latest.current = { typed, value, onChange }
  const save = () => {
    clearTimeout(timer.current)
    const { typed: next, value: stored, onChange: store } = latest.current
    if (next !== undefined && next !== stored) store(next)
  }
  const saveLast = useRef(save)
  saveLast.current = save
  useEffect(() => () => saveLast.current(), [])
  return (
    <Field
      label={variableLabel(name)}
      aside={
        <span className="-my-1 flex not-group-hover/field:out-of-sight">
          {onInsert && (
            <IconButton
              icon={CornerDownLeft}
              size="icon-sm"
              label={`Insert ${variableLabel(name)}`}
              onClick={onInsert}
            />
          )}
          {onRemove && (
            <IconButton
              icon={Trash2}
              size="icon-sm"
              label={`Delete ${variableLabel(name)}`}
              onClick={onRemove}
            />
          )}
        </span>
      }
    >
      <Input
        value={typed ?? value}
        placeholder={usual}
        disabled={disabled}
        onValueChange={(next) => {
          setTyped(next)
          clearTimeout(timer.current)
          timer.current = setTimeout(() => saveLast.current(), pause)
        }}
        onBlur={() => {
          save()
          setTyped(undefined)
        }}
      />
    </Field>
  )
}
