/*
 * Lets the reader of a newsletter confirm, change or end a subscription through the key in the
 * link, with no session of the app involved in this code. `SharedView` loads the page data, then
 * `Subscription` keeps its own copy and picks one of three screens: confirm, already left, or
 * choices. Each press sends the key with one change, and the answer is a whole new page that
 * replaces the copy. So the server's reply, not the button, decides which screen comes next.
 */
import { type ReactNode, useState } from 'react'
import { useParams } from 'react-router'
import { callOutside } from '#core/outside/callOutside.ts'
import { OutsideButton } from '#core/outside/OutsideButton.tsx'
import { OutsideMessage } from '#core/outside/OutsideMessage.tsx'
import { SharedView } from '#core/outside/SharedView.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { readSections } from '../settings/preferenceSections.ts'

/**
 * Shape of the first load and of the answer to each change.
 */
interface Page {
  email: string
  company: string
  /**
   * Unchecked data; `readSections` makes it usable before anything is drawn.
   */
  sections: unknown
  has_left: boolean
  asks_to_confirm: boolean
  /**
   * Null as a whole, or in a single field, means that no choice is stored.
   */
  preferences: {
    email_enabled: boolean
    frequency: string | null
    categories: string[] | null
  } | null
}

/** Where the link in a newsletter leads: to fewer emails, other ones, or none. Nothing changes without a press. */
export default function ReaderPage() {
  const { key = '' } = useParams()
  return (
    <SharedView<Page>
      from="heraldo-reader"
      link={{ key }}
      noun="page"
      titleOf={(page) => (page ? `Emails from ${page.company}` : 'Your emails')}
    >
      {(page) => <Subscription opened={page} linkKey={key} />}
    </SharedView>
  )
}

function Subscription({ opened, linkKey: key }: { opened: Page; linkKey: string }) {
  // Starts from the loaded page and then follows the answers to `ask`. A later change of `opened`
  // wouldn't reach it.
  const [page, setPage] = useState(opened)
  const [failure, setFailure] = useState<string>()
  const [note, setNote] = useState<string>()
  const [isBusy, run] = useBusy()
  // Sends one change and takes over the page that comes back. If the call throws, the old page
  // stays and only the failure is set, so the reader can press again.
  const ask = (change: object, done?: string) =>
    run(async () => {
      setFailure(undefined)
      try {
        setPage(await callOutside<Page>('heraldo-reader', { body: { key, ...change } }))
        // Without `done`, as when leaving, this clears the note of an earlier change.
        setNote(done)
      } catch (error) {
        setFailure((error as Error).message)
      }
    })
  // A failure takes precedence over a note. The confirm and unsubscribed screens show this only
  // for failures.
  const said = failure ? (
    <Notice tone="destructive" className="mt-4 text-base">
      {failure}
    </Notice>
  ) : (
    note && (
      <p role="status" className="mt-4 font-medium">
        {note}
      </p>
    )
  )
  // Tested before `has_left`, so a page with both flags set asks for confirmation first.
  if (page.asks_to_confirm) {
    return (
      <OutsideMessage title={`Emails from ${page.company}`}>
        <p>Do you want them at {page.email}?</p>
        <OutsideButton
          busy={isBusy}
          className="mt-6"
          onClick={() => ask({ choices: { confirm: true } }, 'Thank you. You will hear from us.')}
        >
          Yes, send them to me
        </OutsideButton>
        {failure && said}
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
          busy={isBusy}
          className="mt-6"
          onClick={() => ask({ choices: { back: true } }, 'Welcome back.')}
        >
          That was a mistake: subscribe again
        </OutsideButton>
        {failure && said}
      </OutsideMessage>
    )
  }
  // The key remounts `Choices` whenever the stored preferences differ, because its state is read
  // from them only at mounting. Without it, the form could keep values that the server has since
  // changed.
  return (
    <Choices
      key={JSON.stringify(page.preferences)}
      page={page}
      isBusy={isBusy}
      said={said}
      onSave={(choices) => ask({ choices }, 'Your choices are saved.')}
      onLeave={() => ask({ leave: true })}
    />
  )
}

interface ChoicesProps {
  page: Page
  isBusy: boolean
  said: ReactNode
  onSave: (choices: object) => void
  onLeave: () => void
}

/**
 * Keeps ticks and radio choices as a draft until they are saved; leaving bypasses the draft.
 * Saving sends `email_enabled: true` along with both choices.
 */
function Choices({ page, isBusy, said, onSave, onLeave }: ChoicesProps) {
  // Other section types and those without options are dropped. If none is left, the save button
  // goes too and only unsubscribing remains.
  const sections = readSections(page.sections).filter(
    ({ type, options }) => (type === 'frequency' || type === 'topics') && options.length > 0,
  )
  // Null leaves all radio buttons empty.
  const [frequency, setFrequency] = useState(page.preferences?.frequency ?? null)
  // Null means never chosen and shows every topic ticked; an empty list means none. Left
  // untouched, null is saved as null.
  const [topics, setTopics] = useState(page.preferences?.categories ?? null)
  // Options of all topic sections together, the starting point for the first change. With A, B and
  // C and nothing stored, unticking B makes the draft A and C. Ticking B again appends it, giving
  // A, C, B.
  const all = sections.filter(({ type }) => type === 'topics').flatMap(({ options }) => options)
  return (
    <main className="mx-auto max-w-md px-6 py-12">
      <h1 className="font-semibold text-xl">Emails from {page.company}</h1>
      <p className="mt-1 text-lg text-muted-foreground">{page.email}</p>
      {said}
      <OutsideButton busy={isBusy} className="mt-6 w-full" onClick={onLeave}>
        Unsubscribe from all
      </OutsideButton>
      {sections.map(({ id, type, label, description, options }) => (
        <fieldset key={id} className="mt-8">
          <legend className="font-medium text-lg">{label}</legend>
          <p className="mb-1 text-muted-foreground">{description}</p>
          {options.map((option) => (
            <label key={option} className="flex min-h-11 items-center gap-3 text-lg">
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
          disabled={isBusy}
          className="mt-8 w-full"
          onClick={() => onSave({ email_enabled: true, frequency, categories: topics })}
        >
          Save my choices
        </OutsideButton>
      )}
    </main>
  )
}
