/*
 * Shows a test one question at a time, holding no answers itself: it reads them from answers and
 * reports each change or mark through onGive. One number, the place, decides what is on the page.
 * From 0 up to the last question it picks an entry of the flattened paper, and the number after
 * that finds none, which brings up the closing page with its count of open questions and the
 * button for handing in. The display modes start from what was granted and are then switched here,
 * where they shape zoom, contrast, motion, the row of numbers and the reading button.
 */
import { Flag, Volume2 } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { OutsideButton } from '#core/outside/OutsideButton.tsx'
import { cn } from '#core/ui/cn.ts'
import { plural } from '#lib/text.ts'
import { CompanyLogo } from './CompanyLogo.tsx'
import { isAnswered, type Paper } from './paper.ts'
import { QuestionAnswer } from './QuestionAnswer.tsx'
import type { Shown } from './visit.ts'

/**
 * Each mode is looked up on its own, so several can be on together. 'larger' (zoom 2) is tested
 * before 'large' (zoom 1.5) and wins when both are held.
 */
export type DisplayMode = 'contrast' | 'large' | 'larger' | 'still' | 'calm' | 'aloud'

interface TestRunnerProps {
  title: string
  company: string
  logo?: string
  paper: Paper
  /**
   * Keyed by question id. A missing entry is normal and counts as neither answered nor marked.
   */
  answers: Readonly<Record<string, Shown>>
  /**
   * Gets the whole entry, not just what changed. The callers below spread the existing one in, so
   * its writer and step travel back with it, which is what give in useTaking compares to tell
   * whether a newer answer has come in between. Defaults stand before the spread: marking an
   * untouched question sends answer null with isFlagged true, and answering a marked one keeps its
   * mark.
   */
  onGive: (question: string, given: Shown) => void
  onSubmit: () => void
  /**
   * Marks the “Hand in” button as busy; moving between questions stays possible meanwhile.
   */
  isSubmitting?: boolean
  clock?: ReactNode
  notice?: ReactNode
  /**
   * Plain strings, so a value that no check here looks for is held without any effect.
   */
  modes?: readonly string[]
  /** Which question is open, where more than this page has to know it. */
  at?: readonly [place: number, goTo: (place: number) => void]
  /** In a view of the app, in place of a page of its own. */
  className?: string
}

/** A test, one question at a time, for a phone as well as for a large window. */
export function TestRunner(props: TestRunnerProps) {
  const { title, company, logo, paper, answers, onGive, onSubmit, isSubmitting, clock, notice } =
    props
  const { modes: granted = [], className } = props
  // One flat list lets a single number address a question across sections, and each question takes
  // its section's title along for the line above the heading. Sections of 3 and 2 questions give
  // places 0 to 4, and place 5 is the closing page.
  const questions = paper.sections.flatMap((section) =>
    section.questions.map((question) => ({ ...question, section: section.title })),
  )
  // Called even when at is given, because hooks must run in the same order on each render. Its
  // value is then simply not used.
  const inPage = useState(0)
  // Both sources have the same shape, a number and a function that takes the next one. The buttons
  // keep the place between 0 and questions.length: “Back” is disabled at 0, and the closing page
  // offers “Hand in” where “Next” would be.
  const [place, setPlace] = props.at ?? inPage
  // The granted modes are just the starting value. If the prop changes later, what is switched on
  // here stays as it is.
  const [own, setOwn] = useState<readonly string[]>(granted)
  // Shared by the question's heading and the closing page's, of which one is rendered at a time,
  // so the effect below needs no case for either.
  const heading = useRef<HTMLHeadingElement>(null)
  // A view of the app stands in a main part already, and takes nobody there by itself.
  const isPage = className === undefined
  const Main = isPage ? 'main' : 'div'
  // Tells the first run of the effect from later ones. On a page of its own it starts as true and
  // the first heading gets the focus at once; in a view it starts as false, so focus moves from
  // the second run on.
  const hasMoved = useRef(isPage)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each question begins at its top.
  useEffect(() => {
    // Effects run after the new heading is in the document, so the ref already points to it. The
    // headings carry tabIndex -1, without which a script could not focus them. Moving the focus
    // lets a screen reader announce the new question.
    if (hasMoved.current) heading.current?.focus()
    // Has to come after the check, or the first run in a view would take the focus too.
    hasMoved.current = true
  }, [place])

  // Undefined once place equals questions.length, and that is the test for the closing page
  // throughout the markup.
  const question = questions[place]
  // Its writer and step form the key of QuestionAnswer, so the field is built anew when either
  // changes, but not when the answer alone does. That keeps the focus in the field while somebody
  // types.
  const given = question && answers[question.id]
  // A question that was marked but not answered has answer null and still counts as open. With 5
  // questions and 3 answered this is 2.
  const open = questions.filter(({ id }) => !isAnswered(answers[id])).length
  // Independent of the count above: an answered question can be marked as well, so the two numbers
  // may overlap.
  const flagged = questions.filter(({ id }) => answers[id]?.isFlagged).length
  // Works on the held list rather than on own from this render, so that quick switches in a row
  // build on each other.
  const toggle = (mode: string) =>
    setOwn((held) => (held.includes(mode) ? held.filter((m) => m !== mode) : [...held, mode]))
  const read = (text: string) => {
    // speak adds to a queue. Without the cancel, a second press would be heard only after the
    // first reading had finished.
    speechSynthesis.cancel()
    speechSynthesis.speak(new SpeechSynthesisUtterance(text))
  }

  return (
    <div
      style={{ zoom: own.includes('larger') ? 2 : own.includes('large') ? 1.5 : undefined }}
      className={cn(
        'mx-auto flex min-h-dvh w-full max-w-3xl flex-col px-5 pb-6',
        own.includes('contrast') && 'bg-background text-foreground contrast-150 [&_*]:opacity-100!',
        own.includes('still') && '[&_*]:transition-none!',
        className,
      )}
    >
      <header className="sticky top-0 z-10 flex items-center gap-3 bg-background py-4">
        {logo && <CompanyLogo src={logo} />}
        <div className="min-w-0 flex-1">
          <p className="truncate font-medium text-base">{title}</p>
          <p className="truncate text-muted-foreground">{company}</p>
        </div>
        {clock}
      </header>
      {notice}
      {!own.includes('calm') && (
        <nav aria-label="Questions" className="mb-6 flex pt-1 flex-wrap gap-1.5">
          {questions.map(({ id }, i) => (
            <button
              key={id}
              type="button"
              aria-label={`Question ${i + 1}${isAnswered(answers[id]) ? ', answered' : ''}${answers[id]?.isFlagged ? ', marked' : ''}`}
              aria-current={i === place ? 'step' : undefined}
              onClick={() => setPlace(i)}
              className={cn(
                'relative grid size-8 place-items-center rounded-md border tabular-nums',
                isAnswered(answers[id]) && 'border-transparent bg-primary-tint text-primary',
                i === place && 'outline-2 outline-ring',
              )}
            >
              {i + 1}
              {answers[id]?.isFlagged && (
                <span className="absolute -top-1 -right-1 size-2.5 rounded-full bg-warning" />
              )}
            </button>
          ))}
        </nav>
      )}
      <Main className="flex-1">
        {question ? (
          <section key={question.id} aria-labelledby="question">
            <p className="text-base text-muted-foreground">
              {question.section} · Question {place + 1} of {questions.length}
              {question.points > 0 && ` · ${plural(question.points, 'point')}`}
            </p>
            <h1
              id="question"
              ref={heading}
              tabIndex={-1}
              className="wrap-anywhere mt-1 mb-5 whitespace-pre-wrap font-semibold text-xl outline-none"
            >
              {question.content.text}
            </h1>
            {question.content.image && (
              <img
                src={question.content.image}
                alt={question.content.alt || 'The picture that this question is about'}
                className="mb-5 max-h-96 max-w-full rounded-lg border object-contain"
              />
            )}
            <QuestionAnswer
              // A field lets go of what was typed in it once a newer answer comes from another window.
              key={`${given?.writer} ${given?.step}`}
              question={question}
              answer={given?.answer}
              onAnswer={(answer) => onGive(question.id, { isFlagged: false, ...given, answer })}
            />
            <div className="mt-5 flex flex-wrap gap-x-5 gap-y-2 text-base text-muted-foreground">
              <button
                type="button"
                aria-pressed={given?.isFlagged ?? false}
                onClick={() =>
                  onGive(question.id, {
                    answer: null,
                    ...given,
                    isFlagged: !given?.isFlagged,
                  })
                }
                className={cn(
                  'inline-flex min-h-10 items-center gap-2 hover:text-foreground',
                  given?.isFlagged && 'text-warning',
                )}
              >
                <Flag aria-hidden className="size-4" />
                {given?.isFlagged ? 'Marked to look at again' : 'Mark to look at again'}
              </button>
              {own.includes('aloud') && (
                <button
                  type="button"
                  onClick={() =>
                    read(
                      [
                        question.content.text,
                        ...(question.content.alt ? [question.content.alt] : []),
                        ...question.options.map(({ label }) => label),
                      ].join('. '),
                    )
                  }
                  className="inline-flex min-h-10 items-center gap-2 hover:text-foreground"
                >
                  <Volume2 aria-hidden className="size-4" />
                  Read aloud
                </button>
              )}
            </div>
          </section>
        ) : (
          <section>
            <h1 ref={heading} tabIndex={-1} className="font-semibold text-2xl outline-none">
              {open === 0
                ? 'You have answered everything'
                : `${plural(open, 'question')} left open`}
            </h1>
            <p className="mt-2 text-lg text-muted-foreground">
              {flagged > 0 && `You marked ${plural(flagged, 'question')} to look at again. `}
              Once you hand in the test, you can’t change your answers any more.
            </p>
            {open > 0 && (
              <OutsideButton
                variant="secondary"
                className="mt-6"
                onClick={() => setPlace(questions.findIndex(({ id }) => !isAnswered(answers[id])))}
              >
                Go to the first open question
              </OutsideButton>
            )}
          </section>
        )}
      </Main>
      <footer className="mt-8 flex items-center justify-between gap-3">
        <OutsideButton
          variant="secondary"
          disabled={place === 0}
          onClick={() => setPlace(place - 1)}
        >
          Back
        </OutsideButton>
        {question ? (
          <OutsideButton onClick={() => setPlace(place + 1)}>
            {place === questions.length - 1 ? 'Finish' : 'Next'}
          </OutsideButton>
        ) : (
          <OutsideButton busy={isSubmitting} onClick={onSubmit}>
            Hand in
          </OutsideButton>
        )}
      </footer>
      <details className="mt-6 text-base text-muted-foreground">
        <summary className="cursor-pointer">How this page looks</summary>
        <div className="mt-2 flex flex-wrap gap-x-5 gap-y-1">
          {displayModes.map(([mode, label]) => (
            <label key={mode} className="inline-flex min-h-9 items-center gap-2">
              <input
                type="checkbox"
                checked={own.includes(mode)}
                onChange={() => toggle(mode)}
                className="size-4 accent-(--primary-fill)"
              />
              {label}
            </label>
          ))}
        </div>
      </details>
    </div>
  )
}

/**
 * The boxes appear in this order. 'larger' has none, so it comes through the modes prop alone and
 * can't be switched off here; while it is held, the box for large text leaves the zoom at 2.
 */
const displayModes: [DisplayMode, string][] = [
  ['large', 'Large text'],
  ['contrast', 'High contrast'],
  ['calm', 'Nothing but the question'],
  ['still', 'No motion'],
  ['aloud', 'Read aloud'],
]
