/*
 * Renders the settings of one question and picks by its type which controls and sections appear.
 * Values are read from the question, and edits leave through change for the question's own fields
 * or through changeValidation for what sits in its validation, to come back as new props. Only
 * text that is being typed is held apart, as drafts. Number ranges and text lengths share one pair
 * of inputs, payment has its own fields, and the sections for particular types take the same props
 * as the whole panel. Media stands last, for every type.
 */
import { Field } from '#core/ui/Field.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import { type FormQuestion, isLayoutOnly } from '#lib/forms/form.ts'
import { typeLabel } from '#lib/forms/questionTypes.ts'
import { phoneCountries } from '#lib/phone/phoneCountries.ts'
import { ContactFieldsSection } from './sections/ContactFieldsSection.tsx'
import { FileSection } from './sections/FileSection.tsx'
import { MatrixSection } from './sections/MatrixSection.tsx'
import { PictureChoiceSection } from './sections/PictureChoiceSection.tsx'
import { QuestionMediaSection } from './sections/QuestionMediaSection.tsx'
import { ScaleSection } from './sections/ScaleSection.tsx'
import type { Questions } from './useQuestions.ts'

/**
 * The question has to be the current one: changeValidation merges into the validation of the
 * question it is handed, so a stale object would bring old values back.
 */
export interface SectionProps {
  question: FormQuestion
  questions: Questions
}

/**
 * Types whose placeholder can be set. This is independent of the families below: phone is listed
 * here without belonging to one, and dropdown is listed while checkbox, from the same family, is
 * not.
 */
const texts = ['short_text', 'long_text', 'email', 'url', 'number', 'phone', 'dropdown']
/** An answer of the one type is also one of the other. */
const kin = [
  ['short_text', 'long_text', 'email', 'url', 'number'],
  ['multiple_choice', 'checkbox', 'dropdown', 'ranking', 'picture_choice'],
  ['rating', 'scale', 'nps'],
  ['statement', 'section'],
]

/** Everything about a question that doesn't stand on the canvas. */
export function QuestionSettings({ question, questions }: SectionProps) {
  // The defaults only stand in while reading, so the conditions below need no check for a missing
  // validation. Nothing is stored until something is edited.
  const { id, type, required, placeholder = '', validation = {} } = question
  // Each call writes a whole question list built from this render. Two calls in one handler would
  // both start from the same old list, so values that belong together go into one call: choosing
  // the country DE sets defaultCountry to DE and priorityCountries to a list with DE alone, and
  // "None" sets both to undefined.
  const { change, changeValidation } = questions
  // One draft feeds either the Textarea or the Input, so long and short hints are written the same
  // way.
  const hint = useDraft(placeholder, (text) => change(id, { placeholder: text }))
  // A type in none of the lists, such as matrix or phone, finds no family and gets no type
  // selector. A number question finds the first list, so it can become short_text but not rating.
  // Switching writes the type alone; title, hint and validation stay as they were.
  const family = kin.find((types) => types.includes(type))
  // Several conditions can hold at once: contact_info gets both the country selector and its list
  // of fields, and picture_choice gets the type selector as well as its own section.
  return (
    <>
      {!isLayoutOnly(type) && (
        <Switch
          label="Required"
          description="People can’t go on without an answer."
          checked={required}
          onCheckedChange={(next) => change(id, { required: next })}
        />
      )}
      {family && (
        <Field label="Type">
          <Select
            value={type}
            options={family.map((value) => ({ value, label: typeLabel(value) }))}
            onValueChange={(next) => change(id, { type: next })}
          />
        </Field>
      )}
      {texts.includes(type) && (
        <Field label="Hint in the empty field" optional>
          {type === 'long_text' ? <Textarea {...hint} /> : <Input {...hint} />}
        </Field>
      )}
      {type === 'number' && (
        <Bounds
          labels={['Smallest', 'Largest']}
          values={[validation.min, validation.max]}
          onChange={([min, max]) => changeValidation(question, { min, max })}
        />
      )}
      {(type === 'short_text' || type === 'long_text') && (
        <Bounds
          labels={['Fewest characters', 'Most characters']}
          values={[validation.minLength, validation.maxLength]}
          isWhole
          onChange={([minLength, maxLength]) =>
            changeValidation(question, { minLength, maxLength })
          }
        />
      )}
      {type === 'multiple_choice' && (
        <Switch
          label="Offer “Other”"
          description="With a line to type in."
          checked={validation.showOther === true}
          onCheckedChange={(showOther) => changeValidation(question, { showOther })}
        />
      )}
      {['phone', 'contact_info'].includes(type) && (
        <Field label="Country that is chosen at first" optional>
          <Select
            value={validation.defaultCountry ?? ''}
            options={[
              { value: '', label: 'None' },
              ...phoneCountries.map(({ iso, name }) => ({ value: iso, label: name })),
            ]}
            onValueChange={(iso) =>
              changeValidation(question, {
                defaultCountry: iso || undefined,
                priorityCountries: iso ? [iso] : undefined,
              })
            }
          />
        </Field>
      )}
      {type === 'payment' && <PaymentFields question={question} questions={questions} />}
      {type === 'picture_choice' && (
        <PictureChoiceSection question={question} questions={questions} />
      )}
      {['scale', 'nps'].includes(type) && (
        <ScaleSection question={question} questions={questions} />
      )}
      {type === 'matrix' && <MatrixSection question={question} questions={questions} />}
      {type === 'contact_info' && (
        <ContactFieldsSection question={question} questions={questions} />
      )}
      {type === 'file_upload' && <FileSection question={question} questions={questions} />}
      <QuestionMediaSection media={question.media} onUpdate={(media) => change(id, { media })} />
    </>
  )
}

/**
 * Place 0 is the lower bound and place 1 the upper one, in labels, values and the result alike.
 * Undefined means there is no bound on that side.
 */
interface BoundsProps {
  labels: readonly [string, string]
  values: readonly [number | undefined, number | undefined]
  /**
   * For counts of characters: it sets the step to 1 and turns negative numbers off. Without it,
   * fractions and negatives can be entered.
   */
  isWhole?: boolean
  onChange: (values: [number | undefined, number | undefined]) => void
}

function Bounds({ labels, values, isWhole, onChange }: BoundsProps) {
  // Builds the handler for one side and passes both sides on. With values of undefined and 10,
  // typing 5 into the first field gives 5 and 10; clearing it again gives undefined and 10.
  const write = (place: 0 | 1) => (text: string) => {
    const next: [number | undefined, number | undefined] = [...values]
    // The empty text is caught first because Number('') is 0, which would turn a cleared field
    // into a bound of 0.
    next[place] = text === '' ? undefined : Number(text)
    onChange(next)
  }
  return (
    <div className="grid grid-cols-2 gap-3">
      {([0, 1] as const).map((place) => (
        <Field key={place} label={labels[place]} optional>
          <NumericInput
            value={values[place] === undefined ? '' : String(values[place])}
            onChange={write(place)}
            step={isWhole ? '1' : 'any'}
            allowNegative={!isWhole}
          />
        </Field>
      ))}
    </div>
  )
}

function PaymentFields({ question, questions }: SectionProps) {
  // EUR is shown where no currency is stored, and it is not written until the field is edited. The
  // amount stays text all the way, unlike the bounds above.
  const { amount = '', currency = 'EUR', paymentUrl = '' } = question.validation ?? {}
  const write = (values: object) => questions.changeValidation(question, values)
  const link = useDraft(paymentUrl, (text) => write({ paymentUrl: text.trim() }))
  // Typing "usd" stores "USD".
  const unit = useDraft(currency, (text) => write({ currency: text.trim().toUpperCase() }))
  return (
    <>
      <div className="grid grid-cols-2 gap-3">
        <Field label="Amount">
          <NumericInput
            value={amount}
            currency={currency}
            onChange={(text) => write({ amount: text })}
          />
        </Field>
        <Field label="Currency">
          <Input {...unit} maxLength={3} />
        </Field>
      </div>
      <Field
        label="Your payment page"
        help="People pay there. Their answer says “Not confirmed”: look at your account for the money."
        error={
          paymentUrl && !/^https:\/\//.test(paymentUrl) ? 'It begins with https://' : undefined
        }
      >
        <Input {...link} placeholder="https://" />
      </Field>
    </>
  )
}
