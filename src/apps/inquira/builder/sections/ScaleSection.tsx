/*
 * Edits the end points of a scale and the three labels for its start, middle and end. All of it is
 * read from the question's validation and each edit is written straight back, so there is no local
 * state.
 */
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import type { SectionProps } from '../QuestionSettings.tsx'

const most = 24
/**
 * Select is given texts here, so points become strings on the way in and go through Number on the
 * way out.
 */
const asOption = (value: number) => ({ value: String(value), label: String(value) })

/** From which point to which a scale goes, and the words below it. */
export function ScaleSection({ question, questions }: SectionProps) {
  // A scale without stored points shows as 0 to 10. The rest holds whatever else the validation
  // contains; only the three label keys are read from it.
  const { scaleMin = 0, scaleMax = 10, ...labels } = question.validation ?? {}
  const write = (values: object) => questions.changeValidation(question, values)
  const fields = [
    ['startLabel', scaleMin, 'bad'],
    ['midLabel', Math.round((scaleMin + scaleMax) / 2), undefined],
    ['endLabel', scaleMax, 'excellent'],
  ] as const
  return (
    <>
      <Field label="Points">
        <div className="flex items-center gap-2">
          <Select
            aria-label="Lowest point"
            value={String(scaleMin)}
            options={[0, 1].map(asOption)}
            onValueChange={(value) => write({ scaleMin: Number(value) })}
          />
          to
          <Select
            aria-label="Highest point"
            value={String(scaleMax)}
            options={[5, 7, 10].map(asOption)}
            onValueChange={(value) => write({ scaleMax: Number(value) })}
          />
        </div>
      </Field>
      {fields.map(([key, point, placeholder]) => {
        // A missing label counts as empty, which gives 0/24. Longer input is cut to 24 when it is
        // written.
        const text = labels[key] ?? ''
        return (
          <Field
            key={key}
            label={`${point} label`}
            aside={
              <span className="text-muted-foreground text-xs tabular-nums">
                {text.length}/{most}
              </span>
            }
          >
            <Input
              value={text}
              placeholder={placeholder}
              onChange={(event) => write({ [key]: event.target.value.slice(0, most) })}
            />
          </Field>
        )
      })}
    </>
  )
}
