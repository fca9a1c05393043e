/*
 * Collects a star rating and an optional comment. A star is sent as soon as it is chosen, and the
 * Send button adds the comment or finishes without another request if there is nothing left to
 * store. The ref holds a chain of rating requests, which keeps them in order and tells send
 * whether the last one was stored.
 */
import { Star } from 'lucide-react'
import { useRef, useState } from 'react'
import { OutsideButton } from '#core/outside/OutsideButton.tsx'
import { OutsideArea } from '#core/outside/OutsideField.tsx'
import { OutsideForm } from '#core/outside/OutsideForm.tsx'
import { OutsideMessage } from '#core/outside/OutsideMessage.tsx'
import { useTyped } from '#core/outside/useTyped.ts'
import { cn } from '#core/ui/cn.ts'
import { askSupport, reasonOf, type SurveyPage } from './askSupport.ts'

/**
 * Position plus one is the number of stars, so 4 stars read words[3], "Good".
 */
const words = ['Very poor', 'Poor', 'All right', 'Good', 'Very good']

interface SurveyFormProps {
  token: string
  page: SurveyPage
}

/** How content somebody was. Opening the link says nothing yet: mail programs open links by themselves. */
export function SurveyForm({ token, page }: SurveyFormProps) {
  // 0 means no rating yet: no star is filled and Send stays disabled.
  const [stars, setStars] = useState(page.rating ?? 0)
  const [comment, setComment, forget] = useTyped(token, 'comment', '')
  const [isBusy, setBusy] = useState(false)
  const [isDone, setDone] = useState(false)
  const [failure, setFailure] = useState<string>()
  // Starts as true because nothing is waiting. Someone who returns to an earlier rating and adds
  // no comment can finish without a request.
  const pressed = useRef(Promise.resolve(true))
  if (isDone) {
    return (
      <OutsideMessage title="Thank you">
        <p>{page.company} reads every answer.</p>
      </OutsideMessage>
    )
  }
  // Turns a failure into false and a message instead of a rejection. The chain in press needs
  // this, since a rejected link would keep the later ratings from being sent.
  const attempt = async (work: () => Promise<unknown>) => {
    setFailure(undefined)
    try {
      await work()
      return true
    } catch (error) {
      setFailure(reasonOf(error))
      return false
    }
  }
  /** One press is enough. Of several, the last one counts, whichever answer comes first. */
  const press = (next: number) => {
    setStars(next)
    // Each request waits for the one before it. Pressing 2 and then 4 sends 4 only after the
    // request for 2 has ended, so 4 is stored last.
    const before = pressed.current
    pressed.current = before.then(() =>
      attempt(() => askSupport(token, { rating: { stars: next } })),
    )
  }
  const send = async () => {
    setBusy(true)
    // Waits for the latest press, so the comment can't overtake a rating that is still on its way.
    const isStored = await pressed.current
    const isWhole = isStored && !comment.trim()
    // With the rating stored and a blank comment there is nothing to send. Otherwise stars and
    // comment go together, which also makes up for a press that failed.
    if (isWhole || (await attempt(() => askSupport(token, { rating: { stars, comment } })))) {
      forget()
      setDone(true)
    }
    setBusy(false)
  }
  return (
    <OutsideForm
      icon={Star}
      title="How was our help?"
      intro={`About “${page.subject}”`}
      error={failure}
      busy={isBusy}
      onSubmit={send}
    >
      <fieldset className="mt-6 flex justify-center gap-1">
        <legend className="sr-only">Your rating</legend>
        {words.map((word, i) => (
          <label key={word} title={word} className="cursor-pointer p-1">
            <input
              type="radio"
              name="stars"
              className="peer sr-only"
              checked={stars === i + 1}
              onChange={() => press(i + 1)}
            />
            <span className="sr-only">{word}</span>
            <Star
              aria-hidden
              className={cn(
                'size-10 rounded-lg peer-focus-visible:ring-2 peer-focus-visible:ring-ring',
                i < stars ? 'fill-warning text-warning' : 'text-muted-foreground',
              )}
            />
          </label>
        ))}
      </fieldset>
      <p aria-live="polite" className="mt-1 h-6 text-muted-foreground">
        {stars > 0 && `${words[stars - 1]}. Thank you!`}
      </p>
      <OutsideArea
        label="Anything you want to add"
        value={comment}
        maxLength={5000}
        onChange={({ target }) => setComment(target.value)}
      />
      <OutsideButton type="submit" busy={isBusy} disabled={stars === 0} className="mt-5 w-full">
        Send
      </OutsideButton>
    </OutsideForm>
  )
}
