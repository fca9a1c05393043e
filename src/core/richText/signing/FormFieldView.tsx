import { type NodeViewProps, NodeViewWrapper } from '@tiptap/react'
import { type CSSProperties, useRef, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { PopoverAt } from '#core/ui/Popover.tsx'
import { Select } from '#core/ui/Select.tsx'
import { readDay } from '#lib/day.ts'
import { fieldTypeLabel, isFilled, isSignedByHand } from '#lib/signing/fieldTypes.ts'
import { FormFieldTooltip, formFieldIcon } from './FormFieldTooltip.tsx'
import './formField.css'

/** A field that a signer fills, in the text where it belongs and in the signer's colour. */
export function FormFieldView({ editor, node, updateAttributes }: NodeViewProps) {
  const { fieldType, label, required, recipientColor, value } = node.attrs as Record<
    string,
    string
  > & { required: boolean }
  const [isOpen, setOpen] = useState(false)
  const button = useRef<HTMLButtonElement>(null)
  const isDone = isFilled(value)
  const isTick = fieldType === 'checkbox'
  const name = label || fieldTypeLabel(fieldType!)
  const Icon = formFieldIcon(fieldType!)
  const shown = isTick && isDone ? 'Ticked' : value
  const press = () => {
    if (!editor.isEditable) return
    if (isTick) updateAttributes({ value: isDone ? '' : 'true' })
    else setOpen(true)
  }
  return (
    <NodeViewWrapper as="span" className="whitespace-normal">
      <FormFieldTooltip
        label={name}
        fieldType={fieldType!}
        required={required}
        recipientColor={recipientColor!}
        isFilled={isDone}
        displayValue={shown}
      >
        <button
          ref={button}
          type="button"
          onClick={press}
          aria-label={`${name}: ${isDone ? shown : 'empty'}`}
          aria-pressed={isTick ? isDone : undefined}
          data-filled={isDone}
          data-by-hand={isSignedByHand(fieldType!)}
          className="form-field"
          style={{ '--field': recipientColor } as CSSProperties}
        >
          <Icon aria-hidden />
          <span>{isDone && !isTick ? value : name}</span>
          {required && !isDone && <span aria-hidden>*</span>}
        </button>
      </FormFieldTooltip>
      {isOpen && (
        <PopoverAt
          anchor={button.current}
          label={name}
          onClose={() => setOpen(false)}
          returnFocus={button}
          className="w-64 p-3"
        >
          <FieldValue
            attributes={node.attrs}
            name={name}
            onDone={(next) => {
              if (next !== value) updateAttributes({ value: next })
              setOpen(false)
            }}
          />
        </PopoverAt>
      )}
    </NodeViewWrapper>
  )
}

interface FieldValueProps {
  attributes: Record<string, unknown>
  name: string
  onDone: (value: string) => void
}

function FieldValue({ attributes, name, onDone }: FieldValueProps) {
  const { fieldType, placeholder, options, value } = attributes as Record<string, string>
  const [typed, setTyped] = useState(value ?? '')
  const choices = (options ?? '')
    .split(/[\n,]/)
    .map((choice) => choice.trim())
    .filter(Boolean)
  const control = () => {
    if (fieldType === 'dropdown' && choices.length > 0) {
      return (
        <Select
          value={typed || null}
          placeholder={placeholder || 'Choose…'}
          options={choices.map((choice) => ({ value: choice, label: choice }))}
          onValueChange={setTyped}
          className="w-full"
        />
      )
    }
    if (fieldType === 'date_signed') {
      return (
        <DatePicker value={readDay(typed) ?? null} onValueChange={(day) => setTyped(day ?? '')} />
      )
    }
    const text = { value: typed, placeholder, autoFocus: true }
    return fieldType === 'textarea' ? (
      <Textarea {...text} onChange={(event) => setTyped(event.target.value)} />
    ) : (
      <Input
        {...text}
        type={fieldType === 'email' ? 'email' : 'text'}
        onValueChange={(next) => setTyped(String(next))}
      />
    )
  }
  return (
    <form
      className="space-y-3"
      onSubmit={(event) => {
        event.preventDefault()
        onDone(typed.trim())
      }}
    >
      <Field label={name}>{control()}</Field>
      <div className="flex justify-end gap-2">
        {value && (
          <Button size="sm" variant="ghost" onClick={() => onDone('')}>
            Clear
          </Button>
        )}
        <Button size="sm" type="submit">
          Fill in
        </Button>
      </div>
    </form>
  )
}
