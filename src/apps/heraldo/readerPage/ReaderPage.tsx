import { useEffect, useState } from 'react'
import { useParams } from 'react-router'
import { callOutside } from '#core/outside/callOutside.ts'
import { OutsideButton } from '#core/outside/OutsideButton.tsx'
import { OutsideMessage } from '#core/outside/OutsideMessage.tsx'
import { readSections } from '../settings/preferenceSections.ts'

interface Page {
  email: string
  company: string
  sections: unknown
  has_left: boolean
  asks_to_confirm: boolean
  preferences: {
    email_enabled: boolean
    frequency: string | null
    categories: string[] | null
  } | null
}

/** Where the link in a newsletter leads: to fewer emails, other ones, or none. Nothing changes without a press. */
export default function ReaderPage() {
  const { key = '' } = useParams()
  const [page, setPage] = useState<Page>()
  const [failure, setFailure] = useState<string>()
  const [note, setNote] = useState<string>()
  const ask = async (change: object = {}, done?: string) => {
    try {
      setPage(await callOutside<Page>('heraldo-reader', { body: { key, ...change } }))
      setFailure(undefined)
      setNote(done)
    } catch (error) {
      setFailure((error as Error).message)
    }
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked once for each link.
  useEffect(() => {
    void ask()
  }, [key])

  if (failure && !page) {
    return (
      <OutsideMessage title="This can’t be shown" onRetry={() => void ask()}>
        {failure}
      </OutsideMessage>
    )
  }
  if (!page) return null
  if (page.asks_to_confirm) {
    return (
      <OutsideMessage title={`Emails from ${page.company}`}>
        <p>Do you want them at {page.email}?</p>
        <OutsideButton
          className="mt-6"
          onClick={() => ask({ choices: { confirm: true } }, 'Thank you. You will hear from us.')}
        >
          Yes, send them to me
        </OutsideButton>
      </OutsideMessage>
    )
  }
  if (page.has_left) {
    return (
      <OutsideMessage title="You’re unsubscribed">
        <p>
          {page.company} no longer writes to {page.email}.
        </p>
        <OutsideButton
          variant="secondary"
          className="mt-6"
          onClick={() => ask({ choices: { back: true } }, 'Welcome back.')}
        >
          That was a mistake: subscribe again
        </OutsideButton>
      </OutsideMessage>
    )
  }
  return (
    <Choices
      key={JSON.stringify(page.preferences)}
      page={page}
      note={failure ?? note}
      onSave={(choices) => ask({ choices }, 'Your choices are saved.')}
      onLeave={() => ask({ leave: true })}
    />
  )
}

interface ChoicesProps {
  page: Page
  note: string | undefined
  onSave: (choices: object) => Promise<void>
  onLeave: () => Promise<void>
}

function Choices({ page, note, onSave, onLeave }: ChoicesProps) {
  const sections = readSections(page.sections).filter(
    ({ type, options }) => (type === 'frequency' || type === 'topics') && options.length > 0,
  )
  const [frequency, setFrequency] = useState(page.preferences?.frequency ?? null)
  const [topics, setTopics] = useState(page.preferences?.categories ?? null)
  const all = sections.filter(({ type }) => type === 'topics').flatMap(({ options }) => options)
  return (
    <main className="mx-auto max-w-md px-6 py-12">
      <h1 className="font-semibold text-xl">Emails from {page.company}</h1>
      <p className="mt-1 text-lg text-muted-foreground">{page.email}</p>
      {note && (
        <p role="status" className="mt-4 font-medium">
          {note}
        </p>
      )}
      <OutsideButton className="mt-6 w-full" onClick={onLeave}>
        Unsubscribe from all
      </OutsideButton>
      {sections.map(({ id, type, label, description, options }) => (
        <fieldset key={id} className="mt-8">
          <legend className="font-medium text-lg">{label}</legend>
          <p className="text-muted-foreground">{description}</p>
          {options.map((option) => (
            <label key={option} className="mt-3 flex items-center gap-3 text-lg">
              <input
                type={type === 'topics' ? 'checkbox' : 'radio'}
                name={id}
                className="size-5 accent-(--primary)"
                checked={
                  type === 'topics' ? (topics ?? all).includes(option) : frequency === option
                }
                onChange={({ target }) =>
                  type === 'topics'
                    ? setTopics(
                        target.checked
                          ? [...(topics ?? all), option]
                          : (topics ?? all).filter((topic) => topic !== option),
                      )
                    : setFrequency(option)
                }
              />
              {option}
            </label>
          ))}
        </fieldset>
      ))}
      {sections.length > 0 && (
        <OutsideButton
          variant="secondary"
          className="mt-8 w-full"
          onClick={() => onSave({ email_enabled: true, frequency, categories: topics })}
        >
          Save my choices
        </OutsideButton>
      )}
    </main>
  )
}
