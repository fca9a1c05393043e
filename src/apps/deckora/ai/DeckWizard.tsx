/*
 * Takes people from a description through an outline that they can change to a finished deck.
 * `plan` asks the model for the outline, and its answer moves the dialog to the second step;
 * `write` sends the changed outline back, and its answer is laid out, stored as a deck and opened.
 * What people enter is state of `DeckWizard` and not of a step, so going back loses none of it.
 * The other components only draw: the row of steps, drifting dots, a waiting sign and a number
 * that rolls when it changes.
 */
import { Check, Plus, Sparkles, X } from 'lucide-react'
import { AnimatePresence, motion } from 'motion/react'
import { useEffect, useState } from 'react'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { useAiCall } from '#core/ai/useAiCall.ts'
import { type AnswerOf, callFunction } from '#core/data/functions.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Dialog, DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { counted } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import { Slider } from '#core/ui/Slider.tsx'
import { type DeckStyle, deckStyles } from '../model/composeSlide.ts'
import { redesignStyles } from '../model/redesign.ts'
import type { DeckTheme } from '../model/theme.ts'
import { useDeckora } from '../parts/useDeckora.ts'
import { useDecks } from '../records/decks.ts'
import { laidOut } from './slideWords.ts'

/**
 * Taken from the answer of `deckora-ai`, so a change to what the function returns shows up here as
 * a type error. The field can be missing from an answer, hence `NonNullable`.
 */
type Outline = NonNullable<AnswerOf<'deckora-ai'>['outline']>
type OutlineKind = Outline[number]['kind']

/**
 * The order counts, because the indicator compares positions in this list. `as const` keeps the
 * keys as literals; without it `StepKey` would be any string and a misspelt step would compile.
 */
const steps = [
  ['prompt', 'Describe'],
  ['outline', 'Outline'],
  ['generating', 'Generate'],
] as const
type StepKey = (typeof steps)[number][0]

/**
 * A click puts one of these in place of the whole description, whatever was typed before. The
 * texts are React keys too, so no two may be equal.
 */
const examples = [
  'Pitch deck for a SaaS startup',
  'Quarterly business review',
  'Product launch announcement',
  'Team onboarding guide',
  'Marketing strategy 2026',
]

/**
 * The type refuses a kind that the function doesn't know, but not the reverse: a kind left out
 * here still compiles, and the select of such a slide would have no option for its value.
 */
const outlineKinds: readonly (readonly [OutlineKind, string])[] = [
  ['title', 'Title'],
  ['two-column', 'Two Column'],
  ['three-stats', 'Stats'],
  ['full-image', 'Image'],
  ['quote', 'Quote'],
  ['comparison', 'Compare'],
  ['timeline', 'Timeline'],
  ['icon-grid', 'Icons'],
  ['chart-focus', 'Chart'],
  ['table-content', 'Table'],
]

/**
 * Shown one at a time while the slides are being written. Six tips at four seconds each make a
 * round of 24 seconds.
 */
const tips = [
  '💡 AI analyzes your outline to pick the best layout for each slide',
  '🎨 Colors and typography are matched to your chosen style',
  '📊 Charts and data visualizations are auto-generated when relevant',
  '✨ Each slide gets unique content — no cookie-cutter templates',
  '🖼️ Image placeholders are added where visuals would enhance the message',
  '📝 Speaker notes are generated automatically for each slide',
]

/**
 * The `!` holds only while `redesignStyles` has each id asked for below. The lookups run when the
 * module loads, so a renamed id would throw on import and not when somebody picks the style.
 */
const themeOf = (id: string): DeckTheme => redesignStyles.find((style) => style.id === id)!.theme
/**
 * The theme of a style colours its swatch in the first step and is stored with the new deck. As a
 * `Record` over `DeckStyle`, it won't compile while a style has no theme. `professional` borrows
 * the theme with the id `modern`; `bold` has its own, written out here.
 */
const themes: Record<DeckStyle, DeckTheme> = {
  professional: themeOf('modern'),
  creative: themeOf('creative'),
  minimal: themeOf('minimal'),
  bold: {
    colors: {
      primary: '#1D4ED8',
      secondary: '#0F172A',
      accent: '#FACC15',
      background: '#FFFFFF',
      text: '#0F172A',
    },
    fonts: { heading: 'Montserrat', body: 'Inter' },
  },
}

/**
 * Tells done, current and coming steps apart by position. At `outline`, `at` is 1: the first step
 * shows a check and the bar after it is full, the second pulses around its number 2 with an empty
 * bar behind it, and the third is grey. The last step has no bar.
 */
export function WizardStepIndicator({ current }: { current: string }) {
  // A key that isn't in `steps` gives -1, and then each step is drawn as still to come. `current`
  // is a plain string, so the compiler doesn't catch that.
  const at = steps.findIndex(([key]) => key === current)
  return (
    <ol className="flex items-start justify-center gap-2">
      {steps.map(([key, label], i) => (
        <li key={key} className="contents">
          <span className="flex w-16 flex-col items-center gap-1 text-xs">
            <motion.span
              animate={i === at ? { scale: [1, 1.1, 1] } : { scale: 1 }}
              transition={i === at ? { duration: 2, repeat: Infinity } : undefined}
              className={cn(
                'grid size-7 place-items-center rounded-full border',
                i === at && 'border-primary bg-primary-fill text-white shadow-raised',
                i < at && 'border-primary text-primary',
                i > at && 'text-muted-foreground',
              )}
            >
              {i < at ? <Check aria-hidden className="size-4" /> : i + 1}
            </motion.span>
            {label}
          </span>
          {i < steps.length - 1 && (
            <span className="mt-3.5 h-0.5 w-10 overflow-hidden rounded-full bg-border">
              <motion.span
                initial={false}
                animate={{ width: i < at ? '100%' : '0%' }}
                transition={{ duration: 0.5, ease: 'easeOut' }}
                className="block h-full bg-primary"
              />
            </span>
          )}
        </li>
      ))}
    </ol>
  )
}

/**
 * A whole percentage from 0% to 100%. Because of the rounding, the two ends come up half as often
 * as the numbers between them.
 */
const anywhere = () => `${Math.round(Math.random() * 100)}%`

/**
 * Twenty dots that each drift between three random spots while they fade in and out. They fill the
 * nearest positioned ancestor, which the caller has to provide, and let clicks through.
 */
export function WizardParticles() {
  // The random numbers are drawn once, in the initial state. Drawn in the body, they would send
  // the dots on new paths at each render, and the wizard renders again with every tip. A round
  // lasts 6 to 14 seconds, and a delay of up to 4 seconds keeps the dots from moving in step.
  const [dots] = useState(() =>
    Array.from({ length: 20 }, (_, id) => ({
      id,
      left: [anywhere(), anywhere(), anywhere()],
      top: [anywhere(), anywhere(), anywhere()],
      scale: 0.5 + Math.random() / 2,
      duration: 6 + Math.random() * 8,
      delay: Math.random() * 4,
    })),
  )
  return (
    <div aria-hidden className="pointer-events-none absolute inset-0 overflow-hidden">
      {dots.map(({ id, left, top, scale, duration, delay }) => (
        <motion.span
          key={id}
          className="absolute size-1.5 rounded-full bg-primary"
          initial={{ left: left[0], top: top[0], opacity: 0, scale }}
          animate={{ left, top, opacity: [0, 0.6, 0], scale: [0.5, 1.2, 0.5] }}
          transition={{ duration, delay, repeat: Infinity, ease: 'easeInOut' }}
        />
      ))}
    </div>
  )
}

/**
 * Two rings that turn against each other, a pulsing core and three dots that go out and come back.
 * It is hidden from screen readers, so the caller has to say in words that something is going on.
 */
export function WizardLoadingOrb() {
  // Linear, so that a ring doesn't slow down where one round meets the next. The sign of `rotate`
  // sets the direction. `as const` is needed because the object is built apart from the element,
  // where `'linear'` would widen to `string`.
  const turn = (duration: number, rotate: number) => ({
    animate: { rotate },
    transition: { duration, repeat: Infinity, ease: 'linear' as const },
  })
  return (
    <div aria-hidden className="relative mx-auto size-24">
      <motion.span
        {...turn(8, 360)}
        className="absolute inset-0 rounded-full border-2 border-primary/30 border-t-primary"
      />
      <motion.span
        {...turn(5, -360)}
        className="absolute inset-3 rounded-full border-2 border-primary/20 border-b-primary"
      />
      <motion.span
        animate={{ scale: [1, 1.2, 1], opacity: [0.3, 0.6, 0.3] }}
        transition={{ duration: 2, repeat: Infinity }}
        className="absolute inset-6 rounded-full bg-primary"
      />
      {[0, 120, 240].map((degrees, i) => {
        // Turns the angle into a point 38 pixels from the middle: at 120 degrees that is about x
        // -19 and y 33. With a delay of 0, 1 and 2 seconds in a round of three, the dots set out
        // one after another.
        const angle = (degrees * Math.PI) / 180
        return (
          <motion.span
            key={degrees}
            animate={{ x: [0, 38 * Math.cos(angle), 0], y: [0, 38 * Math.sin(angle), 0] }}
            transition={{ duration: 3, delay: i, repeat: Infinity }}
            className="absolute top-1/2 left-1/2 -mt-1 -ml-1 size-2 rounded-full bg-primary"
          />
        )
      })}
      <Sparkles className="absolute inset-0 m-auto size-6 text-primary" />
    </div>
  )
}

/**
 * The value is the key, so a new number is a new element: the old one leaves upwards while the new
 * one comes from below. Both lie in the same grid cell, or they would stand side by side in the
 * meantime. The first number appears without motion.
 */
export function WizardAnimatedNumber({ value }: { value: number }) {
  return (
    <span className="relative inline-grid tabular-nums">
      <AnimatePresence initial={false}>
        <motion.span
          key={value}
          className="col-start-1 row-start-1"
          initial={{ y: 20, opacity: 0, filter: 'blur(4px)' }}
          animate={{ y: 0, opacity: 1, filter: 'blur(0px)' }}
          exit={{ y: -20, opacity: 0, filter: 'blur(4px)' }}
          transition={{ type: 'spring', stiffness: 300, damping: 20 }}
        >
          {value}
        </motion.span>
      </AnimatePresence>
    </span>
  )
}

/** From a few words to a first draft: an outline that people change, and then the slides. */
export function DeckWizard({ onClose }: { onClose: () => void }) {
  const { open } = useFrame()
  const { workspaceId } = useDeckora()
  const { createDeck } = useDecks()
  const [step, setStep] = useState<StepKey>('prompt')
  const [description, setDescription] = useState('')
  // The slider allows 3 to 20 slides for the request. In the outline, the button for adding stops
  // at 30 and the one for removing leaves at least one.
  const [count, setCount] = useState(8)
  const [style, setStyle] = useState<DeckStyle>('professional')
  // Proposed by the model along with the outline and open to change. `write` doesn't send it; it
  // only names the stored deck.
  const [title, setTitle] = useState('')
  const [outline, setOutline] = useState<Outline>([])
  const [tip, setTip] = useState(0)
  // The chosen style isn't part of either request. It matters once the written slides are laid
  // out, so changing it calls for no new outline.
  const plan = useAiCall(
    (text: string, signal) =>
      callFunction(
        'deckora-ai',
        { action: 'outline', workspaceId, description: text, count },
        signal,
      ),
    (answer) => {
      // Asking for an outline again replaces the title and all slides, changes made by hand
      // included. Missing fields become empty values, since the input and the list below can't
      // work with `undefined`.
      setTitle(answer.title ?? '')
      setOutline(answer.outline ?? [])
      setStep('outline')
    },
  )
  // Gets the outline as people left it, with slides renamed, added or removed, and the description
  // again, because the outline alone lacks the figures and the audience that were given there.
  const write = useAiCall(
    (wanted: Outline, signal) =>
      callFunction(
        'deckora-ai',
        { action: 'write', workspaceId, description, outline: wanted },
        signal,
      ),
    async (answer) => {
      // The same theme lays out the slides and is stored with the deck, so the two agree.
      const theme = themes[style]
      const slides = laidOut(answer.slides ?? [], { theme, style })
      // The id exists only once the deck is stored, so opening has to wait for it. If `createDeck`
      // rejects, the lines after it don't run: the wizard stays, with the outline still in its
      // state.
      const id = await createDeck({ title, theme, slides })
      onClose()
      open(`decks/${id}`)
    },
  )
  const isWriting = step === 'generating'
  // The timer runs in the last step alone, and the cleanup ends it when people go back or the
  // dialog goes away. The updater reads the current index itself; with `tip` as a dependency the
  // timer would be set anew at each change. The remainder wraps the index, so after 5 comes 0.
  useEffect(() => {
    if (!isWriting) return
    const timer = setInterval(() => setTip((now) => (now + 1) % tips.length), 4000)
    return () => clearInterval(timer)
  }, [isWriting])
  // Replaces the slide at one position and copies the rest of its fields. `points`, which has no
  // input here, thus survives a new title or kind and goes back to the model with the slide.
  const changeSlide = (at: number, change: Partial<Outline[number]>) =>
    setOutline(outline.map((slide, i) => (i === at ? { ...slide, ...change } : slide)))

  // The dialog is open for as long as the parent renders it. The step picks both the body and the
  // buttons in the footer. A slide added by hand starts without a title, and Generate stays
  // disabled until each slide has one that isn't blank.
  return (
    <Dialog open size="md" onOpenChange={onClose} title="Write a presentation with AI">
      <DialogBody className="relative">
        <WizardStepIndicator current={step} />
        {step === 'prompt' && (
          <>
            <Field label="What is your talk about?">
              <Textarea
                autoFocus
                rows={4}
                maxLength={5000}
                value={description}
                onChange={({ target }) => setDescription(target.value)}
                placeholder="For whom, what they should remember, and the figures that you have"
              />
            </Field>
            <div className="flex flex-wrap gap-1.5">
              {examples.map((example) => (
                <button
                  key={example}
                  type="button"
                  onClick={() => setDescription(example)}
                  className="rounded-full border px-2.5 py-1 text-xs hover:bg-accent"
                >
                  {example}
                </button>
              ))}
            </div>
            <Field
              label={
                <>
                  Slides: <WizardAnimatedNumber value={count} />
                </>
              }
            >
              <Slider
                aria-label="Slides"
                min={3}
                max={20}
                value={count}
                onValueChange={setCount}
                showsValue={false}
              />
            </Field>
            <fieldset aria-label="Style" className="grid grid-cols-4 gap-2">
              {deckStyles.map((each) => {
                // The swatch reads the theme that the deck will get, so a changed colour shows in
                // both.
                const { primary, secondary, accent } = themes[each].colors
                return (
                  <button
                    key={each}
                    type="button"
                    aria-pressed={style === each}
                    onClick={() => setStyle(each)}
                    className="overflow-hidden rounded-lg border text-xs aria-pressed:border-primary aria-pressed:ring-1 aria-pressed:ring-primary"
                  >
                    <span
                      className="block h-10"
                      style={{
                        background: `linear-gradient(120deg, ${secondary}, ${primary} 60%, ${accent})`,
                      }}
                    />
                    <span className="block py-1.5 capitalize">{each}</span>
                  </button>
                )
              })}
            </fieldset>
            <AiNotice call={plan}>A template may serve as well.</AiNotice>
          </>
        )}
        {step === 'outline' && (
          <>
            <Field label="Title">
              <Input value={title} onValueChange={setTitle} maxLength={200} />
            </Field>
            <ol className="flex max-h-80 flex-col gap-2 overflow-y-auto">
              {outline.map((slide, i) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: an outline has an order and no names of its own
                <li key={i} className="flex items-center gap-2">
                  <span className="w-5 text-right text-muted-foreground tabular-nums">{i + 1}</span>
                  <Input
                    aria-label={`Slide ${i + 1}`}
                    value={slide.title}
                    maxLength={200}
                    onValueChange={(text) => changeSlide(i, { title: text })}
                  />
                  <Select
                    aria-label={`Arrangement of slide ${i + 1}`}
                    className="w-32"
                    options={outlineKinds.map(([value, label]) => ({ value, label }))}
                    value={slide.kind}
                    onValueChange={(kind) => changeSlide(i, { kind })}
                  />
                  <IconButton
                    icon={X}
                    size="icon-sm"
                    label={`Remove slide ${i + 1}`}
                    disabled={outline.length < 2}
                    onClick={() => setOutline(outline.toSpliced(i, 1))}
                  />
                </li>
              ))}
            </ol>
            <Button
              variant="outline"
              size="sm"
              className="self-start"
              disabled={outline.length >= 30}
              onClick={() =>
                setOutline([...outline, { kind: 'two-column', title: '', points: [] }])
              }
            >
              <Plus aria-hidden /> Slide
            </Button>
          </>
        )}
        {isWriting && (
          <div
            role="status"
            className="relative flex min-h-56 flex-col justify-center gap-6 text-center"
          >
            <WizardParticles />
            {write.error ? (
              <AiNotice call={write}>Your outline is kept: go back and try again.</AiNotice>
            ) : (
              <>
                <WizardLoadingOrb />
                <p>{tips[tip]}</p>
              </>
            )}
          </div>
        )}
      </DialogBody>
      <DialogFooter>
        {step !== 'prompt' && (
          <Button
            variant="outline"
            onClick={() => {
              // Ends a writing call that is still under way. Its answer would otherwise create a
              // deck and open it while people are changing the outline again.
              write.stop()
              // One step at a time: from the waiting view to the outline, and from there to the
              // description.
              setStep(isWriting ? 'outline' : 'prompt')
            }}
          >
            Back
          </Button>
        )}
        {step === 'prompt' && (
          <Button
            busy={plan.isRunning}
            disabled={!description.trim()}
            onClick={() => plan.run(description.trim())}
          >
            <Sparkles aria-hidden /> Outline
          </Button>
        )}
        {step === 'outline' && (
          <Button
            disabled={outline.some((slide) => !slide.title.trim())}
            onClick={() => {
              // The step changes first, so the waiting view is there from the start. It is also
              // where an error of `write` shows, with Back as the way to the outline.
              setStep('generating')
              write.run(outline)
            }}
          >
            <Sparkles aria-hidden /> Generate {counted(outline.length, 'slide')}
          </Button>
        )}
      </DialogFooter>
    </Dialog>
  )
}
