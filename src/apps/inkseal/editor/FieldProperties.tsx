import { Copy, Trash2 } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { FIELD_FONT_CHOICES } from '#lib/signing/fieldFonts.ts'
import { isSignedByHand } from '#lib/signing/fieldTypes.ts'
import { plural } from '#lib/text.ts'
import { signerColor } from '../records/signerPalette.ts'
import type { EditorSigner } from './EditorPage.tsx'
import { type EditorField, onSheet } from './editorFields.ts'
import { catalogueEntry } from './fieldCatalogue.ts'
import type { FieldEditing } from './useEditorFields.ts'

interface FieldPropertiesProps {
  editing: FieldEditing
  signers: readonly EditorSigner[]
  signerNoun: string
}

const nobody = 'nobody'

/** Everything about the selected fields that isn't done with the pointer. */
export function FieldProperties({ editing, signers, signerNoun }: FieldPropertiesProps) {
  const { selectedFields: selected, selectedIds, updateFields } = editing
  const [first] = selected
  if (!first) return null
  const only = selected.length === 1 ? first : undefined
  const shared = <K extends keyof EditorField>(key: K): EditorField[K] | undefined =>
    selected.every((field) => field[key] === first[key]) ? first[key] : undefined
  const set = (values: Partial<EditorField>, typing?: string) =>
    updateFields(selectedIds, values, typing)
  const hasText = selected.every(
    ({ fieldType }) => !isSignedByHand(fieldType) && fieldType !== 'checkbox',
  )
  const signer = shared('signerId')

  return (
    <section aria-label="Field" className="flex flex-col gap-4">
      <div className="flex items-center justify-between gap-2">
        <h2 className="truncate font-semibold">
          {only ? catalogueEntry(only.fieldType).label : plural(selected.length, 'field')}
        </h2>
        <span className="flex shrink-0">
          <Button
            variant="ghost"
            size="icon-sm"
            aria-label="Duplicate"
            title="Duplicate"
            onClick={() => editing.duplicate(selected)}
          >
            <Copy aria-hidden />
          </Button>
          <Button
            variant="ghost"
            size="icon-sm"
            aria-label="Delete"
            title="Delete"
            onClick={() => editing.removeFields(selectedIds)}
          >
            <Trash2 aria-hidden />
          </Button>
        </span>
      </div>
      <Field label={signerNoun}>
        <Select
          aria-label={signerNoun}
          value={signer === undefined ? null : (signer ?? nobody)}
          placeholder="Several"
          options={[
            ...signers.map(({ id, name }, i) => ({
              value: id,
              label: name,
              icon: (
                <span
                  className="size-2.5 shrink-0 rounded-full"
                  style={{ background: signerColor(i).text }}
                />
              ),
            })),
            { value: nobody, label: 'Nobody yet' },
          ]}
          onValueChange={(id) => set({ signerId: id === nobody ? null : id })}
        />
      </Field>
      <Switch
        label="Required"
        checked={shared('required') ?? false}
        onCheckedChange={(required) => set({ required })}
      />
      {only && (
        <Field label="Label">
          <Input value={only.label} onValueChange={(label: string) => set({ label }, 'label')} />
        </Field>
      )}
      {only?.fieldType === 'dropdown' && (
        <Field label="Choices" help="One on each line.">
          <Textarea
            value={only.options.join('\n')}
            onChange={(event) => set({ options: event.target.value.split('\n') }, 'options')}
          />
        </Field>
      )}
      {only && hasText && only.fieldType !== 'date_signed' && (
        <>
          <Field label="Hint">
            <Input
              value={only.placeholder}
              onValueChange={(placeholder: string) => set({ placeholder }, 'placeholder')}
            />
          </Field>
          <Field label="Filled in beforehand">
            <Input
              value={only.defaultValue}
              onValueChange={(defaultValue: string) => set({ defaultValue }, 'defaultValue')}
            />
          </Field>
          {only.defaultValue && (
            <Switch
              label="The signer may change it"
              checked={only.isOpen}
              onCheckedChange={(isOpen) => set({ isOpen })}
            />
          )}
        </>
      )}
      {hasText && (
        <div className="grid grid-cols-[1fr_4.5rem] gap-2">
          <Field label="Font">
            <Select
              aria-label="Font"
              value={shared('fontFamily') ?? null}
              placeholder="Default"
              options={FIELD_FONT_CHOICES.map(({ label, value }) => ({
                value,
                label: <span style={{ fontFamily: value }}>{label}</span>,
              }))}
              onValueChange={(fontFamily) => set({ fontFamily })}
            />
          </Field>
          <Measure
            label="Size"
            value={shared('fontSize')}
            onChange={(fontSize) => fontSize >= 6 && set({ fontSize }, 'fontSize')}
          />
        </div>
      )}
      {only && (
        <div className="grid grid-cols-2 gap-2">
          {(['x', 'y'] as const).map((side) => (
            <Measure
              key={side}
              label={side.toUpperCase()}
              value={only[side]}
              onChange={(value) => set(onSheet({ ...only, [side]: value }), side)}
            />
          ))}
          {(['width', 'height'] as const).map((side) => (
            <Measure
              key={side}
              label={side === 'width' ? 'Width' : 'Height'}
              value={only[side]}
              onChange={(value) => editing.resizeField(only.id, { ...only, [side]: value })}
            />
          ))}
        </div>
      )}
    </section>
  )
}

interface MeasureProps {
  label: string
  value: number | undefined
  onChange: (value: number) => void
}

const Measure = ({ label, value, onChange }: MeasureProps) => (
  <Field label={label}>
    <NumericInput
      aria-label={label}
      noFormat
      value={value === undefined ? '' : String(Math.round(value * 10) / 10)}
      onChange={(text) => text !== '' && onChange(Number(text))}
    />
  </Field>
)
