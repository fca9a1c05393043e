/*
 * Turns a description into a draft form by an AI call and lets its author edit the draft before a
 * form is created from it. Submitting runs the call, whose reply is turned into the draft state.
 * From then on title and questions are edited in that state alone, and createForm is called only
 * from the last button. During a call a ticker takes the place of the draft, which stays in memory
 * and is replaced only when a form comes back.
 */
import { ChevronLeft, Sparkles } from 'lucide-react'
import { useEffect, useState } from 'react'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { useAiCall } from '#core/ai/useAiCall.ts'
import { callFunction } from '#core/data/functions.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Page, Section } from '#core/ui/Page.tsx'
import { SortableList } from '#core/ui/SortableList.tsx'
import { type FormQuestion, readQuestions } from '#lib/forms/form.ts'
import { plural } from '#lib/text.ts'
import { useInquira } from '../parts/useInquira.ts'
import { useForms } from '../records/forms.ts'
import { GeneratedQuestionRow } from './GeneratedQuestionRow.tsx'

/**
 * The first one also serves as the placeholder. The texts are used as React keys, so they must
 * differ.
 */
const examples = [
  'Customer satisfaction survey for a SaaS product with NPS score',
  'Job application form for a software engineering role',
  'Event registration form for a tech conference with workshop preferences',
  'Patient intake form for a dental clinic',
  'Product feedback survey with feature prioritization',
]

/**
 * The generated form while it exists only in this component. Leaving the page drops it.
 */
interface Draft {
  title: string
  description: string | null
  language: string
  questions: FormQuestion[]
}

/** Writes a form from a sentence. Its author looks through the questions before there is one. */
export function FormGenerator() {
  const { open } = useFrame()
  const { workspaceId = '' } = useInquira()
  const { createForm } = useForms()
  const [text, setText] = useState('')
  // Undefined until a first reply has come. This also decides whether the button offers to write
  // or to write anew.
  const [draft, setDraft] = useState<Draft>()
  // The first function makes the request and passes on the signal, by which a running request can
  // be aborted. The second takes the reply. A reply without a form changes nothing, so an earlier
  // draft survives it.
  const call = useAiCall(
    (description: string, signal) =>
      callFunction('inquira-ai', { action: 'generate', workspaceId, description }, signal),
    ({ form }) =>
      form &&
      setDraft({
        title: form.title,
        description: form.description ?? null,
        language: form.language,
        questions: readQuestions(form.questions),
      }),
  )
  // Replaces the whole question list and keeps title, description and language. Reordering,
  // editing and removing all go through here, each with a new array, so React sees the change.
  const write = (questions: FormQuestion[]) => draft && setDraft({ ...draft, questions })
  return (
    <Page className="[&>*]:mx-auto [&>*]:w-full [&>*]:max-w-2xl">
      <header className="flex items-center gap-2">
        <IconButton
          icon={ChevronLeft}
          size="icon-sm"
          label="All templates"
          onClick={() => open('templates')}
        />
        <h2 className="font-semibold text-base">Describe a form</h2>
      </header>
      <form
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and reload the page, losing text
          // and draft.
          event.preventDefault()
          // Text of nothing but spaces is not sent. The button is disabled for it too, by the same
          // test.
          if (text.trim()) call.run(text.trim())
        }}
        className="flex flex-col gap-3"
      >
        <Field label="What is it for?" help="In any language: the form is written in the same one.">
          <Textarea
            value={text}
            onChange={(event) => setText(event.target.value)}
            maxLength={5000}
            placeholder={examples[0]}
          />
        </Field>
        <div className="flex flex-wrap gap-1.5">
          {examples.map((example) => (
            <button
              key={example}
              type="button"
              onClick={() => setText(example)}
              className="rounded-full border px-2.5 py-0.5 text-left text-xs hover:bg-accent"
            >
              {example}
            </button>
          ))}
        </div>
        <Button
          type="submit"
          variant={draft ? 'outline' : 'default'}
          className="self-start"
          disabled={!text.trim()}
          busy={call.isRunning}
        >
          <Sparkles aria-hidden /> {draft ? 'Write it anew' : 'Write the questions'}
        </Button>
      </form>
      <AiNotice call={call}>A template may serve as well.</AiNotice>
      {call.isRunning && <GenerationTicker />}
      {draft && !call.isRunning && (
        <Section
          title={plural(draft.questions.length, 'question')}
          description="Word them as you like. Everything can be changed later, too."
          actions={
            <Button
              disabled={draft.questions.length === 0}
              onClick={() =>
                open(`forms/${createForm({ ...draft, questions: draft.questions as never })}`)
              }
            >
              Make this form
            </Button>
          }
        >
          <Input
            aria-label="Title of the form"
            value={draft.title}
            onChange={(event) => setDraft({ ...draft, title: event.target.value })}
            className="font-medium"
          />
          <SortableList
            items={draft.questions}
            itemId={({ id }) => id}
            itemName={({ title }) => title}
            onReorder={write}
            className="gap-2"
          >
            {(question, handle) => (
              <GeneratedQuestionRow
                question={question}
                handle={handle}
                onChange={(values) =>
                  write(
                    draft.questions.map((each) =>
                      each.id === question.id ? { ...each, ...values } : each,
                    ),
                  )
                }
                onRemove={() => write(draft.questions.filter(({ id }) => id !== question.id))}
              />
            )}
          </SortableList>
        </Section>
      )}
    </Page>
  )
}

/**
 * Shown in turn by a timer. They do not follow the actual progress of the call.
 */
const messages = [
  'Understanding your intent…',
  'Designing question flow…',
  'Selecting field types…',
  'Polishing micro-copy…',
]

/**
 * Mounted only while a call runs, so each call begins with the first message.
 */
function GenerationTicker() {
  const [at, setAt] = useState(0)
  useEffect(() => {
    // The step works on the current value that React hands in, because the effect runs once and
    // would otherwise keep seeing 0. The remainder leads back to the start: after index 3 comes (3
    // + 1) % 4 = 0.
    const timer = setInterval(() => setAt((now) => (now + 1) % messages.length), 1400)
    // Stops the timer when the call ends and the ticker goes away; otherwise it would keep firing
    // for a component that is gone.
    return () => clearInterval(timer)
  }, [])
  // The changing key makes React build a new paragraph for each message, which starts the rise
  // animation again. With the same element only the text would change.
  return (
    <p role="status" key={at} className="animate-rise py-6 text-center text-muted-foreground">
      {messages[at]}
    </p>
  )
}
