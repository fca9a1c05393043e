/*
 * Collects a guest's details for one chosen hour and sends them as a booking. Input goes into a
 * draft held by useTyped, which outlives a failed attempt and is dropped once the booking
 * succeeds. The parent owns the hour: it hears of success through onBooked with the booking's
 * token, and through onTaken when the guest wants to choose again.
 */
import { type FormEvent, useState } from 'react'
import { OutsideButton } from '#core/outside/OutsideButton.tsx'
import { OutsideArea, OutsideLine } from '#core/outside/OutsideField.tsx'
import { useTyped } from '#core/outside/useTyped.ts'
import { Notice } from '#core/ui/Notice.tsx'
import type { GuestQuestion, GuestType } from '#lib/booking/guestPage.ts'
import { isEmail } from '#lib/email.ts'
import { parseAddresses } from '#lib/mail/addresses.ts'
import { callBooking } from './callBooking.ts'

interface BookingFormProps {
  name: string
  type: GuestType
  startsAt: string
  minutes: number
  zone: string
  onBooked: (token: string) => void
  /** The hour is gone. */
  onTaken: () => void
}

/** Who comes, and what the host wants to know. What was typed stays, whatever becomes of the hour. */
export function BookingForm({
  name,
  type,
  startsAt,
  minutes,
  zone,
  onBooked,
  onTaken,
}: BookingFormProps) {
  // The draft is filed under the host's name and the event type, not under the hour, so a guest
  // who goes back for another time finds the answers again. The answers are keyed by question id.
  const [typed, setTyped, forget] = useTyped(name, `guest ${type.slug}`, {
    // Two presses are one booking, also when the page was loaded anew between them.
    requestId: '',
    guestName: '',
    guestEmail: '',
    others: '',
    answers: {} as Record<string, string>,
  })
  const { guestName, guestEmail, others, answers } = typed
  // Remembers the hour it happened at, and is shown only while that same hour is chosen. A message
  // about 9:00 would mislead beside 10:00.
  const [failure, setFailure] = useState<{ text: string; isTaken: boolean; at: string }>()
  const [busy, setBusy] = useState(false)
  // Name and email have fixed fields of their own in the form, so the host's versions of them are
  // left out here. Only their labels are used, through labelOf.
  const asked = type.questions.filter(({ built_in }) => built_in !== 'name' && built_in !== 'email')
  const labelOf = (key: string, usual: string) =>
    type.questions.find(({ built_in }) => built_in === key)?.label ?? usual

  // Order matters: the request id enters the draft before the call, and the draft is forgotten
  // only after the call has succeeded.
  const book = async (event: FormEvent) => {
    event.preventDefault()
    // Enter in a field can submit as well as the button, so the guard stands here too.
    if (busy) return
    setBusy(true)
    setFailure(undefined)
    // A retry after a failure reuses the id from the draft, so it goes out as the same request and
    // not as a new one.
    const requestId = typed.requestId || crypto.randomUUID()
    setTyped({ ...typed, requestId })
    try {
      const { token } = await callBooking<{ token: string }>({
        action: 'book',
        name,
        slug: type.slug,
        requestId,
        startsAt,
        minutes,
        timezone: zone,
        guestName,
        guestEmail,
        answers,
        attendees: addressesIn(others),
      })
      // Also drops the request id, so a later booking of this type gets a new one.
      forget()
      onBooked(token)
    } catch (error) {
      // The message is shown as it comes. A body with the code 'taken' adds the button that leads
      // back to the times; other failures leave the guest to try again.
      const { message, body } = error as Error & { body?: { code?: string } }
      setFailure({ text: message, isTaken: body?.code === 'taken', at: startsAt })
    } finally {
      setBusy(false)
    }
  }

  return (
    <form onSubmit={book} className="max-w-lg">
      <OutsideLine
        label={labelOf('name', 'Name')}
        required
        autoComplete="name"
        maxLength={200}
        value={guestName}
        onChange={({ target }) => setTyped({ ...typed, guestName: target.value })}
      />
      <OutsideLine
        label={labelOf('email', 'Email')}
        required
        type="email"
        autoComplete="email"
        maxLength={320}
        value={guestEmail}
        onChange={({ target }) => setTyped({ ...typed, guestEmail: target.value })}
      />
      {asked.map((question) => (
        <QuestionField
          key={question.id}
          question={question}
          value={answers[question.id] ?? ''}
          onChange={(answer) =>
            setTyped({ ...typed, answers: { ...answers, [question.id]: answer } })
          }
        />
      ))}
      {type.max_attendees > 1 && (
        <OutsideLine
          label="Who else comes? (optional)"
          placeholder="Their addresses, with commas between"
          value={others}
          onChange={({ target }) => setTyped({ ...typed, others: target.value })}
        />
      )}
      {failure?.at === startsAt && (
        <Notice
          tone="destructive"
          className="mt-5"
          actions={
            failure.isTaken && (
              <OutsideButton variant="secondary" onClick={onTaken}>
                Choose another time
              </OutsideButton>
            )
          }
        >
          {failure.text}
        </Notice>
      )}
      <OutsideButton type="submit" busy={busy} className="mt-6 w-full">
        {type.requires_confirmation ? 'Ask for this time' : 'Book this time'}
      </OutsideButton>
    </form>
  )
}

/** Also as mail programs copy them, "Ann Lee <ann@example.com>", and with blanks alone between them. */
function addressesIn(text: string): string[] {
  const { people, wrong } = parseAddresses(text)
  const others = wrong.flatMap((piece) => {
    const parts = piece.split(/\s+/)
    return parts.every(isEmail) ? parts : [piece]
  })
  return [...people.map(({ email }) => email), ...others]
}

interface QuestionFieldProps {
  question: GuestQuestion
  value: string
  onChange: (answer: string) => void
}

/**
 * Questions with options become radio buttons or checkboxes, the rest a text field. The answer is
 * one string in each case, so the draft can hold them all alike.
 */
function QuestionField({ question, value, onChange }: QuestionFieldProps) {
  const { label, is_required, question_type, placeholder, options } = question
  const name = is_required ? label : `${label} (optional)`
  if (options?.length) {
    // Only radios get the required attribute. On a checkbox it would demand that very box, not any
    // one of the group.
    const isMany = question_type === 'multiselect'
    // Several choices are kept as lines of one string, so an option can't contain a line break
    // itself. An empty value has to become an empty list, because ''.split('\n') gives [''].
    const chosen = value ? value.split('\n') : []
    return (
      <fieldset className="mt-4">
        <legend className="mb-1.5 font-medium">{name}</legend>
        <div className="flex flex-col gap-2">
          {options.map((option) => (
            <label
              key={option}
              className="flex min-h-11 items-center gap-3 rounded-xl border bg-field px-4"
            >
              <input
                type={isMany ? 'checkbox' : 'radio'}
                name={question.id}
                required={is_required && !isMany}
                checked={chosen.includes(option)}
                onChange={({ target }) => {
                  // A radio replaces the answer. A ticked box is added at the end and an unticked
                  // one filtered out: unticking Red in "Red\nBlue" leaves "Blue". The lines thus
                  // follow the order of ticking, not that of the options.
                  if (!isMany) onChange(option)
                  else if (target.checked) onChange([...chosen, option].join('\n'))
                  else onChange(chosen.filter((each) => each !== option).join('\n'))
                }}
              />
              {option}
            </label>
          ))}
        </div>
      </fieldset>
    )
  }
  const shared = {
    label: name,
    required: is_required,
    placeholder: placeholder ?? undefined,
    maxLength: 5000,
    value,
  }
  // Question types other than textarea and phone get a plain line of text.
  return question_type === 'textarea' ? (
    <OutsideArea {...shared} onChange={({ target }) => onChange(target.value)} />
  ) : (
    <OutsideLine
      {...shared}
      type={question_type === 'phone' ? 'tel' : 'text'}
      onChange={({ target }) => onChange(target.value)}
    />
  )
}
