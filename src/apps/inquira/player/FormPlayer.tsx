/*
 * Draws a form one question at a time, with its progress, its answer field and the buttons to go
 * on and back. It holds no answers: `player` supplies the current question, the answers so far and
 * the mistake, and is told of each answer and step. The question is used in two versions, the
 * original for ids, rules and stored answers, and the translated one for what is read. After the
 * last question, or at a thank-you screen, the caller's `ending` is drawn if there is one, and
 * `Ending` otherwise.
 */
import { Check, CircleAlert } from 'lucide-react'
import { type CSSProperties, type ReactNode, useEffect, useMemo, useRef } from 'react'
import { useFonts } from '#core/fonts/fonts.ts'
import { cn } from '#core/ui/cn.ts'
import type { FormContent, FormQuestion } from '#lib/forms/form.ts'
import { isLayoutOnly } from '#lib/forms/form.ts'
import { isRightToLeft } from '#lib/forms/languages.ts'
import type { PlayerWords } from '#lib/forms/playerWords.ts'
import { stringKeys, translatedQuestion, translator } from '#lib/forms/strings.ts'
import type { Mistake } from '#lib/forms/validateAnswer.ts'
import { formLook, mediaAddress } from './formLook.ts'
import { LanguagePicker, type PickedLanguage } from './LanguagePicker.tsx'
import { goesOnByItself, QuestionAnswer } from './QuestionAnswer.tsx'
import { QuestionMediaView } from './QuestionMediaView.tsx'
import type { Player } from './usePlayer.ts'

interface FormPlayerProps {
  form: FormContent
  player: Player
  languages: readonly PickedLanguage[]
  /**
   * By language code, then by the key of a string, such as `form.title`. Either may be missing,
   * and the form's own words are used then.
   */
  translations: Readonly<Record<string, Readonly<Record<string, string>>>>
  /** The player's own words in the language that is chosen. */
  words: PlayerWords
  /**
   * Also sets `lang` and the direction of the whole form, so it has to be a language code.
   */
  language: string
  onLanguage: (code: string) => void
  /**
   * Resolves to the id of the uploaded file, under which `fileNames` holds its name.
   */
  onFile: (question: FormQuestion, file: File) => Promise<string>
  fileNames?: Readonly<Record<string, string>>
  /** Above the question: what there is to say of the connection. */
  notice?: (words: PlayerWords) => ReactNode
  /** In place of the last screen, while the answers are on their way. */
  ending?: (words: PlayerWords, last: FormQuestion | undefined) => ReactNode
  className?: string
}

/**
 * A mistake with a key is worded in the chosen language, with the player's own words as the source
 * text. One without a key brings its finished text, as some refusals from the backend do, and is
 * shown as it is.
 */
const messageOf = (
  mistake: Mistake | undefined,
  t: (key: string, source: string) => string,
  words: PlayerWords,
) =>
  mistake && (mistake.key ? t(stringKeys.message(mistake.key), words[mistake.key]) : mistake.text)

/** A form as people answer it: one question at a time, in their language and in the form's look. */
export function FormPlayer(props: FormPlayerProps) {
  // `notice`, `ending`, `onFile` and `fileNames` are read from `props` further down.
  const { form, player, languages, translations, words, language, onLanguage, className } = props
  const { question, error, pass } = player
  // Worked out again only when the theme changes, not with each letter that is typed.
  const look = useMemo(() => formLook(form.theme), [form.theme])
  useFonts(look.fonts)
  const t = translator(translations[language])
  // Undefined once the player has run out of questions, which is when the ending is drawn.
  // Wherever the form itself is drawn there is a question, hence `shown!` there.
  const shown = question && translatedQuestion(question, t)
  const direction = isRightToLeft(language) ? 'rtl' : 'ltr'
  // Worded at each render, so a mistake on screen changes its language along with the form.
  const message = messageOf(error, t, words)
  const logo = mediaAddress(form.theme.logoUrl)
  const top = useRef<HTMLDivElement>(null)
  // Points to the form of the current question. That form is keyed by the question's id, so each
  // question mounts a new one: the animation starts over, and no state of the last field is
  // carried into the next.
  const place = useRef<HTMLFormElement>(null)
  const at = question?.id
  // Starts as the first question, so that opening the form neither scrolls the page nor takes the
  // focus. After that it holds the question last scrolled to, and a render for the same question
  // does nothing.
  const shownAt = useRef(at)
  useEffect(() => {
    if (shownAt.current === at) return
    shownAt.current = at
    // The question before may have been longer than the screen.
    top.current?.scrollIntoView({ block: 'start' })
    // Whoever goes on by keyboard wants to answer at once. On a phone, the keyboard would cover the question.
    const isPhone = matchMedia('(pointer: coarse)').matches
    // Runs after the new form is in the page, so it finds the fields of the new question and not
    // those of the one before.
    const find = (what: string) => place.current?.querySelector<HTMLElement>(what)
    // Never a button: Enter, pressed twice, would choose it.
    const field = isPhone ? null : find('.inq-answer-zone :is(input, textarea, select)')
    // Without a field to type in, or on a phone, the heading takes the focus, so a screen reader
    // reads the new question. It can do so because of its `tabIndex` of -1. `preventScroll` leaves
    // the page where the lines above put it.
    const next = field ?? find('h1')
    next?.focus({ preventScroll: true })
  }, [at])

  // Both are on unless the author turned them off: the default applies to undefined, and a stored
  // false stays false.
  const { showQuestionNumbers = true, showProgress = true } = form.settings
  // Screens that are only there to be read get no number and no progress bar.
  const isAnswerable = question && !isLayoutOnly(question.type)
  const button = (name: 'ok' | 'next' | 'submit' | 'start' | 'back') =>
    t(stringKeys.button(name), words[name])
  // Question 5 of 5 is the last. A screen without an answer never is, even if its number equals
  // the total.
  const isLast = isAnswerable && player.number === player.total
  // A welcome screen says `start`, the last question `submit`, any other question `next`, and a
  // screen without an answer `ok`. The welcome is tested first, or it would end up as `ok`.
  const name =
    question?.type === 'welcome' ? 'start' : isLast ? 'submit' : isAnswerable ? 'next' : 'ok'
  // Anything but undefined counts as an answer here, even false or an empty list.
  const isAnswered = at !== undefined && pass.answers[at] !== undefined
  // A question that goes on by itself needs no button while it is required and unanswered. It gets
  // one when it is optional, so it can be skipped; when it has an answer, so somebody who came
  // back can go on; and when it is last, so that submitting stays a deliberate step.
  const hasButton =
    question && (!goesOnByItself(question) || !question.required || isAnswered || isLast)
  // Several pictures can be chosen here, so its button says `continue`, whatever its place in the
  // form.
  const isPictureList =
    question?.type === 'picture_choice' && question.validation?.multipleSelection
  // A missing list and an empty one are the same here, for instance after the last picture was
  // taken back. The button is disabled only if the question is required too, so an optional one
  // can still be skipped.
  const isUnchosen = isPictureList && !(pass.answers[question.id] as unknown[] | undefined)?.length

  // The progress bar is filled by the questions already passed, not by the one on screen: question
  // 3 of 5 gives (3 - 1) / 5, or 40%, and the first gives 0%. `Math.max` keeps a total of 0 from
  // dividing by zero. `isolate` makes the form a stacking context of its own, so the layer at
  // `-z-10` stays behind the content but doesn't slip behind the page.
  return (
    <div
      ref={top}
      lang={language}
      dir={direction}
      style={look.style}
      className={cn(
        look.className,
        '@container/form relative isolate flex flex-col bg-background text-foreground text-lg',
        className,
      )}
    >
      {look.behind && <div aria-hidden className="absolute inset-0 -z-10" style={look.behind} />}
      <header className="flex items-center gap-3 px-5 pt-4 empty:hidden">
        {logo && (
          <img
            src={logo}
            alt=""
            style={{ height: form.theme.logoSize ?? 32 } satisfies CSSProperties}
            className={cn(
              'max-w-[60%] object-contain',
              form.theme.logoAlignment === 'center' && 'mx-auto',
              form.theme.logoAlignment === 'right' && 'ms-auto',
            )}
          />
        )}
        {languages.length > 1 && (
          <div className="ms-auto">
            <LanguagePicker languages={languages} value={language} onChange={onLanguage} />
          </div>
        )}
      </header>
      {showProgress && isAnswerable && (
        <div
          role="progressbar"
          aria-label={t(stringKeys.formTitle, form.title)}
          aria-valuenow={player.number}
          aria-valuemax={player.total}
          className="h-1 bg-accent"
        >
          <div
            className="h-full transition-[width] duration-200"
            style={{
              width: `${((player.number - 1) / Math.max(1, player.total)) * 100}%`,
              background: 'var(--inq-button)',
            }}
          />
        </div>
      )}
      <div
        className={cn(
          'mx-auto flex w-full flex-1 flex-col py-8 @min-[40rem]/form:justify-center',
          look.behind ? 'max-w-2xl px-3' : 'max-w-xl px-5',
        )}
      >
        {/* Over a picture or a gradient, no colour of words can be read everywhere. */}
        <div
          className={cn(
            'flex flex-col',
            look.behind && 'rounded-xl bg-background p-5 shadow-dialog @min-[40rem]/form:p-10',
          )}
        >
          {props.notice?.(words)}
          {!question || question.type === 'thankyou' ? (
            props.ending ? (
              props.ending(words, shown)
            ) : (
              <Ending question={shown} words={words} />
            )
          ) : (
            <form
              ref={place}
              key={question.id}
              noValidate
              className="animate-rise"
              onSubmit={(event) => {
                // Both the button and Enter in a field arrive here. Without this the browser would
                // submit the form itself and load the page anew. `noValidate` switches off the
                // browser's own checks, so mistakes come from the player alone, in the form's
                // language.
                event.preventDefault()
                player.advance()
              }}
            >
              <QuestionHeader
                question={shown!}
                number={showQuestionNumbers && isAnswerable ? player.number : undefined}
              />
              <div className="inq-answer-zone mt-6">
                <QuestionAnswer
                  question={question}
                  shown={shown!}
                  value={pass.answers[question.id]}
                  other={pass.others[question.id] ?? ''}
                  error={message}
                  words={words}
                  language={language}
                  onAnswer={player.answer}
                  onOther={player.sayOther}
                  onChosen={player.advanceSoon}
                  onFile={props.onFile}
                  fileNames={props.fileNames ?? {}}
                />
              </div>
              {/* Below a long list, the way on stays at hand, and so does what keeps somebody from it. */}
              <div className="sticky bottom-0 mt-4 bg-background py-3">
                {message && (
                  <p role="alert" className="mb-3 flex items-start gap-2 text-destructive">
                    <CircleAlert aria-hidden className="mt-1 size-4 shrink-0" />
                    {message}
                  </p>
                )}
                <div className="flex items-center gap-3">
                  {hasButton && (
                    <button
                      type="submit"
                      disabled={isUnchosen && question.required}
                      className="inq-gradient-btn inline-flex min-h-12 items-center gap-2 rounded-lg px-6 font-medium disabled:opacity-45"
                      style={{ background: 'var(--inq-button)', color: 'var(--inq-button-text)' }}
                    >
                      {isPictureList ? words.continue : button(name)}
                      <Check aria-hidden className="size-4" />
                    </button>
                  )}
                  {player.back && (
                    <button
                      type="button"
                      onClick={player.back}
                      className="min-h-12 rounded-lg px-4 text-muted-foreground hover:bg-accent"
                    >
                      {button('back')}
                    </button>
                  )}
                </div>
              </div>
              {player.number <= 1 && (
                <p className="mt-8 text-base text-muted-foreground">{words.saved}</p>
              )}
            </form>
          )}
        </div>
      </div>
    </div>
  )
}

/** A question's words, with what its author put to it. */
function QuestionHeader({ question, number }: { question: FormQuestion; number?: number }) {
  // The question arrives translated. `number` is left out for screens without an answer and where
  // the author hid the numbers. The asterisk is hidden from screen readers, and the space before
  // it doesn't break, so it can't end up alone on a line.
  const { title, required, description, media } = question
  return (
    <div className="flex gap-3">
      {number !== undefined && (
        <span className="mt-0.5 grid size-7 shrink-0 place-items-center rounded-full bg-primary-tint text-base text-primary tabular-nums">
          {number}
        </span>
      )}
      <div className="min-w-0 flex-1">
        <h1
          tabIndex={-1}
          className="inq-question-title wrap-anywhere font-semibold leading-snug outline-none"
          style={{ color: 'var(--inq-question-color)', fontSize: 'var(--inq-text-size)' }}
        >
          {/* Until it is translated, it may run the other way than the form. */}
          <bdi>{title}</bdi>
          {required && <span aria-hidden>{'\u00a0*'}</span>}
        </h1>
        {description && (
          <p
            className="wrap-anywhere mt-2 whitespace-pre-line"
            style={{ color: 'var(--inq-question-color, var(--muted-foreground))' }}
          >
            <bdi>{description}</bdi>
          </p>
        )}
        {media && (
          <div className="mt-4">
            <QuestionMediaView media={media} />
          </div>
        )}
      </div>
    </div>
  )
}

/** The author's own last words, or ours. */
export function Ending({ question, words }: { question?: FormQuestion; words: PlayerWords }) {
  // There is no question when the form ends without a thank-you screen, and then the player's own
  // thanks stand alone. `||` makes an empty title fall back to them too, while its description and
  // media are still shown. `role="status"` has screen readers announce the ending, which takes the
  // place of the form without the page being loaded anew.
  return (
    <div role="status" className="flex flex-col items-center text-center">
      <span className="grid size-14 place-items-center rounded-full bg-primary-tint text-primary">
        <Check aria-hidden className="size-7" />
      </span>
      <h1
        className="inq-question-title wrap-anywhere mt-5 font-semibold"
        style={{ color: 'var(--inq-question-color)', fontSize: 'var(--inq-text-size)' }}
      >
        <bdi>{question?.title || words.thanks}</bdi>
      </h1>
      {question?.description && (
        <p className="wrap-anywhere mt-2 whitespace-pre-line text-muted-foreground">
          <bdi>{question.description}</bdi>
        </p>
      )}
      {question?.media && (
        <div className="mt-4 w-full">
          <QuestionMediaView media={question.media} />
        </div>
      )}
    </div>
  )
}
