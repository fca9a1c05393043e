/*
 * Lets a client sign in by a one-time code and then read their matter and write to the firm. The
 * token from the address starts the session, the session feeds the query for the page, and nothing
 * of the matter is drawn before the session is authenticated and the page has arrived. Sending
 * goes through write, which posts the text and then reloads the page, so a new message appears
 * from the server's answer and not from local state. Each conversation has its own form, and one
 * more form at the end writes without a thread.
 */
import { LogOut } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useParams } from 'react-router'
import { callOutside } from '#core/outside/callOutside.ts'
import { OutsideButton } from '#core/outside/OutsideButton.tsx'
import { OutsideArea } from '#core/outside/OutsideField.tsx'
import { OutsideMessage } from '#core/outside/OutsideMessage.tsx'
import { useTyped } from '#core/outside/useTyped.ts'
import { useVisitAnswer } from '#core/outside/useVisitAnswer.ts'
import { useVisitSession } from '#core/outside/useVisitSession.ts'
import { VisitSignIn } from '#core/outside/VisitSignIn.tsx'
import { cn } from '#core/ui/cn.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import { JurivaPortalMatter } from '../portal/JurivaPortalMatter.tsx'
import type { PortalMatter } from '../portal/portalMatter.ts'

interface ClientThread {
  id: string
  subject: string
  messages: { id: string; sender: string; content: string; time: string; isOwn: boolean }[]
}

/**
 * The whole answer of 'juriva-client' for a signed-in client, read in one go. Without a name the
 * line under the firm is left out.
 */
interface ClientPage {
  firm: string
  name: string | null
  matter: PortalMatter
  threads: ClientThread[]
}

/**
 * Both steps of the sign-in call the same function that also delivers the page and takes the
 * messages.
 */
const functions = { requestCode: 'juriva-client', verifyCode: 'juriva-client' } as const

/** A client's own page: how their matter stands, and what they and their lawyers wrote. */
export default function MatterPage() {
  const { token = '' } = useParams()
  const session = useVisitSession(token, functions)
  // The session goes in as a whole. The hook has to be called before the early returns below, so
  // it also runs while nobody is signed in.
  const { data, error, reload } = useVisitAnswer<{ page: ClientPage }>('juriva-client', session)
  // The matter starts open. It folds when onToggle reports no id and unfolds when it reports one.
  const [isFolded, setFolded] = useState(false)
  const page = data?.page
  // Until the page is there the title names no firm; afterwards it reads like 'Your matter ·
  // Firm'. The effect stands above the early returns because hooks must run in the same order on
  // each render.
  useEffect(() => {
    document.title = page ? `Your matter · ${page.firm}` : 'Your matter'
  }, [page])

  // Draws nothing until the session is ready, since the step is judged only after that and the
  // sign-in form could otherwise appear too early.
  if (!session.ready) return null
  if (session.step !== 'authenticated') {
    return (
      <VisitSignIn
        session={session}
        masthead={<p className="text-center font-semibold text-base">Your matter</p>}
        intro="Enter the email address that your invitation came to. We’ll send you a one-time code."
        note="Your matter is shown to nobody who can’t read your mail."
      />
    )
  }
  // The error counts only while there is no page. With a page at hand the client keeps reading,
  // whatever error says.
  if (!page) {
    if (error) {
      return (
        <OutsideMessage title="Your matter could not be loaded" onRetry={reload}>
          {error}
        </OutsideMessage>
      )
    }
    return (
      <div role="status" aria-label="Loading" className="mx-auto max-w-2xl space-y-4 px-4 py-8">
        <Skeleton className="h-11 w-full rounded-xl" />
        <Skeleton className="h-48 w-full rounded-2xl" />
      </div>
    )
  }
  // Without a thread the key is left out of the body: write('Hi') posts { text: 'Hi' }, and
  // write('Hi', 't1') posts { text: 'Hi', thread: 't1' }.
  const write = async (text: string, thread?: string) => {
    // A failure here skips the reload and travels on to the form that sent the text, which shows
    // it.
    await callOutside('juriva-client', {
      body: { text, ...(thread && { thread }) },
      session: session.sessionToken,
    })
    // Awaited, so the form stays busy until the reload has settled.
    await reload()
  }
  return (
    <main className="min-h-dvh bg-muted">
      <div className="mx-auto flex w-full max-w-2xl flex-col gap-5 px-4 py-6 sm:py-8">
        <header className="flex min-h-11 items-center gap-3">
          <div className="min-w-0 flex-1">
            <h1 className="truncate font-semibold text-base">{page.firm}</h1>
            {page.name && <p className="truncate text-muted-foreground">for {page.name}</p>}
          </div>
          <button
            type="button"
            onClick={session.signOut}
            aria-label="Sign out"
            title="Sign out"
            className="grid size-11 place-items-center rounded-xl text-muted-foreground active:bg-accent"
          >
            <LogOut aria-hidden className="size-5" />
          </button>
        </header>
        <JurivaPortalMatter
          matter={page.matter}
          isOpen={!isFolded}
          onToggle={(id) => setFolded(id === undefined)}
        />
        {page.threads.map((thread) => (
          <section
            key={thread.id}
            aria-label={thread.subject}
            className="flex flex-col gap-4 rounded-2xl border bg-card p-4"
          >
            <h2 className="wrap-anywhere font-semibold">{thread.subject}</h2>
            <ol className="flex flex-col gap-3">
              {thread.messages.map(({ id, sender, content, time, isOwn }) => (
                <li key={id} className={isOwn ? 'pl-8' : 'pr-8'}>
                  <p className="mb-1 text-muted-foreground text-sm">
                    {isOwn ? 'You' : sender} · {timeAgo(time, new Date())}
                  </p>
                  <p
                    dir="auto"
                    className={cn(
                      'wrap-anywhere whitespace-pre-wrap rounded-xl px-4 py-3',
                      isOwn ? 'bg-muted' : 'bg-primary-tint',
                    )}
                  >
                    {content}
                  </p>
                </li>
              ))}
            </ol>
            <WriteForm
              link={token}
              about={thread.id}
              label="Your answer"
              onSend={(text) => write(text, thread.id)}
            />
          </section>
        ))}
        <section className="rounded-2xl border bg-card p-4">
          <WriteForm
            link={token}
            about="new"
            label="Write to your lawyers"
            onSend={(text) => write(text)}
          />
        </section>
      </div>
    </main>
  )
}

interface WriteFormProps {
  /**
   * The token of the page. Together with about it tells the drafts of the forms apart.
   */
  link: string
  /** The conversation that it belongs to. */
  about: string
  label: string
  /**
   * Must reject when sending fails: the form keeps its text and shows a message only on a
   * rejection.
   */
  onSend: (text: string) => Promise<void>
}

/**
 * Holds one draft and sends it. The text is cleared only after onSend has resolved, so a failed
 * attempt leaves the words in the box for another try.
 */
function WriteForm({ link, about, label, onSend }: WriteFormProps) {
  const [text, setText, forget] = useTyped(link, about, '')
  const [isBusy, setBusy] = useState(false)
  const [failure, setFailure] = useState<string>()
  const send = async () => {
    // Blank text and a second submit during a running one are dropped here, because a submit event
    // need not come from the button that is disabled for them.
    if (!text.trim() || isBusy) return
    setBusy(true)
    // The old failure goes away as the new attempt starts, not only when it succeeds.
    setFailure(undefined)
    try {
      await onSend(text)
      setText('')
      forget()
    } catch (error) {
      // An Error with an empty message gets the general sentence too, as does anything thrown that
      // is no Error.
      setFailure((error instanceof Error && error.message) || 'That did not work.')
    }
    // Reached after success and failure alike, since the catch throws nothing on.
    setBusy(false)
  }
  return (
    <form
      className="flex flex-col gap-3"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault()
        void send()
      }}
    >
      <OutsideArea
        label={label}
        value={text}
        rows={2}
        maxLength={20_000}
        onChange={({ target }) => setText(target.value)}
      />
      {failure && <Notice tone="destructive">{failure}</Notice>}
      <OutsideButton type="submit" busy={isBusy} disabled={!text.trim()} className="self-end px-6">
        Send
      </OutsideButton>
    </form>
  )
}
