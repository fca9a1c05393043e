/*
 * Edits the size limit and the file endings of an upload question. The limit is picked from
 * presets or typed into a custom field, and both ways write the same maxFileSizeMB; only the wish
 * to see the custom field is local state.
 */
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import { clamp } from '#lib/number.ts'
import type { SectionProps } from '../QuestionSettings.tsx'

const presets = [5, 10, 25, 50, 100]

/** How large a file may be, and of which kinds. */
export function FileSection({ question, questions }: SectionProps) {
  const { maxFileSizeMB = 10, allowedFileTypes = [] } = question.validation ?? {}
  // Keeps what is shown within 1 to 500, whatever is stored: 700 shows as 500.
  const size = clamp(maxFileSizeMB, 1, 500)
  const [isAsked, setAsked] = useState(false)
  // A size that is no preset, such as 30, opens the custom field by itself. The "Custom" button
  // only sets isAsked and leaves the size alone.
  const isCustom = isAsked || !presets.includes(size)
  const write = (values: object) => questions.changeValidation(question, values)
  // Brings endings into one form: "PDF, *.png;jpg" becomes .pdf, .png and .jpg. Empty pieces are
  // dropped, so clearing the field stores an empty list.
  const types = useDraft(allowedFileTypes.join(', '), (text) =>
    write({
      allowedFileTypes: text
        .split(/[\s,;]+/)
        .filter(Boolean)
        .map((type) => `.${type.replace(/^[*.]+/, '').toLowerCase()}`),
    }),
  )
  return (
    <>
      <Field label="Max file size" help="Recommended: 10 MB for documents, 50 MB for media">
        <div className="flex flex-wrap gap-1.5">
          {presets.map((preset) => (
            <Button
              key={preset}
              size="sm"
              variant={!isCustom && size === preset ? 'default' : 'outline'}
              aria-pressed={!isCustom && size === preset}
              onClick={() => {
                // Without this the custom field would stay open after a preset is picked, since
                // isAsked alone keeps it there.
                setAsked(false)
                write({ maxFileSizeMB: preset })
              }}
            >
              {preset} MB
            </Button>
          ))}
          <Button
            size="sm"
            variant={isCustom ? 'default' : 'outline'}
            aria-pressed={isCustom}
            onClick={() => setAsked(true)}
          >
            Custom
          </Button>
        </div>
      </Field>
      {isCustom && (
        <Field label="Custom size" help="1 – 500 MB">
          <NumericInput
            value={String(size)}
            step="any"
            suffix="MB"
            onChange={(text) => write({ maxFileSizeMB: clamp(Number(text) || 1, 1, 500) })}
          />
        </Field>
      )}
      <Field label="Kinds of files" optional help="By their endings. Without any, all are taken.">
        <Input {...types} placeholder=".pdf, .png" />
      </Field>
    </>
  )
}
