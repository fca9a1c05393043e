/*
 * Draws a sign-up form for visitors, sends what they enter and then puts an answer in its place.
 * The form's own texts are filled up by formTexts, and each field becomes a select or an input
 * depending on whether it has options. send moves through three pieces of state: busy while the
 * call runs, then either an answer, which replaces the form, or a failure, which is shown above
 * the button so that the visitor can try again. The editor uses the same component as a preview,
 * where send returns at once.
 */
import { useId, useState } from 'react'
import { callOutside } from '#core/outside/callOutside.ts'
import { OutsideButton } from '#core/outside/OutsideButton.tsx'
import { OutsideInput } from '#core/outside/OutsideForm.tsx'
import { type FormTexts, formTexts, inkOn, inputKind, type OpenForm, trapField } from './signUp.ts'

interface SignUpFormProps {
  form: OpenForm
  /** The landing page that it stands on. */
  pageCode?: string
  /** It is all that its page shows, so that its heading is the page's. */
  isPage?: boolean
  /** In the editor nothing is sent. */
  isPreview?: boolean
}

/** Takes a visitor's address, and says what happens next. */
export function SignUpForm({ form, pageCode, isPage, isPreview }: SignUpFormProps) {
  const texts = formTexts(form.texts)
  const Heading = isPage ? 'h1' : 'h2'
  // Keeps labels tied to their own inputs when several forms stand on one page.
  const fieldId = useId()
  const [isBusy, setBusy] = useState(false)
  const [failure, setFailure] = useState<string>()
  const [answer, setAnswer] = useState<{ asks_to_confirm: boolean }>()
  const send = async (data: FormData) => {
    // A second press while the first call still runs must not send twice.
    if (isPreview || isBusy) return
    setBusy(true)
    setFailure(undefined)
    try {
      // The hidden trap field is part of the form, so its content travels with the other values
      // under its own name.
      const values = Object.fromEntries([...data].map(([name, value]) => [name, String(value)]))
      const body = { submit: form.id, values, page: pageCode }
      setAnswer(await callOutside('heraldo-visit', { body }))
    } catch (error) {
      setFailure((error as Error).message)
    } finally {
      // Runs after a failure as well; otherwise the button would stay busy and nobody could try
      // again.
      setBusy(false)
    }
  }
  if (answer) {
    return (
      <p role="status" dir="auto" className="py-6 text-balance text-center text-xl">
        {answer.asks_to_confirm ? texts.confirm : texts.thanks}
      </p>
    )
  }
  return (
    <form
      dir="auto"
      className="flex w-full flex-col gap-4 text-start"
      onSubmit={(event) => {
        // Keeps the browser from loading the page anew, which would lose the answer.
        event.preventDefault()
        void send(new FormData(event.currentTarget))
      }}
    >
      <div>
        {texts.heading && (
          <Heading className="text-balance font-semibold text-2xl">{texts.heading}</Heading>
        )}
        {texts.text && (
          <p className="mt-1 text-pretty text-lg text-muted-foreground">{texts.text}</p>
        )}
      </div>
      {form.fields.map(({ name, label, type, options, is_required }) => {
        // An own field brings its label. The usual ones come with null and find theirs among the
        // texts by name, and a name that is in neither is shown itself.
        const shown = label ?? texts[name as keyof FormTexts] ?? name
        // Nothing is required in the preview.
        const common = { id: `${fieldId}-${name}`, name, required: is_required && !isPreview }
        // The empty first option makes a required select insist on a choice instead of taking the
        // first one silently.
        return (
          <label key={name} htmlFor={common.id} className="flex flex-col gap-1.5 font-medium">
            {shown}
            {options?.length ? (
              <select
                {...common}
                className="h-14 w-full rounded-xl border border-input bg-field px-4 font-normal text-xl"
              >
                <option value="" />
                {options.map((option) => (
                  <option key={option}>{option}</option>
                ))}
              </select>
            ) : (
              <OutsideInput {...common} {...inputKind(name, type)} className="font-normal" />
            )}
          </label>
        )
      })}
      <input name={trapField} tabIndex={-1} autoComplete="off" aria-hidden className="hidden" />
      {failure && (
        <p role="alert" className="text-destructive text-lg">
          {failure}
        </p>
      )}
      <OutsideButton
        type="submit"
        busy={isBusy}
        style={{ background: texts.color, color: inkOn(texts.color) }}
      >
        {texts.button}
      </OutsideButton>
    </form>
  )
}
