/*
 * Shows a shared presentation to a visitor who holds its link token, and lets them page through it
 * and comment. The page asks for the deck with the token and any visit session; a 401 leads to the
 * sign-in, and a new session token makes the request run again. Once the deck is there,
 * `ShownDeck` keeps the open slide and its build step as one pair, which keys, swipes, taps and
 * footer buttons all change through `go`. Comments go back up to the page, which sends them by the
 * same call that loads the deck.
 */
import { ChevronLeft, ChevronRight, Maximize, MessageSquare, Send } from 'lucide-react'
import {
  type FormEvent,
  useCallback,
  useEffect,
  useMemo,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react'
import { useParams } from 'react-router'
import { useFonts } from '#core/fonts/fonts.ts'
import { callOutside, PortalHttpError } from '#core/outside/callOutside.ts'
import { OutsideMessage } from '#core/outside/OutsideMessage.tsx'
import { OutsideTitle } from '#core/outside/OutsideTitle.tsx'
import { useVisitSession } from '#core/outside/useVisitSession.ts'
import { VisitSignIn } from '#core/outside/VisitSignIn.tsx'
import { readEntry, writeEntry } from '#core/outside/visitStorage.ts'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
import { readNumber } from '#lib/read.ts'
import type { DrawnSlide } from '../elements/SlideDrawing.tsx'
import { slideFonts } from '../elements/slideFonts.ts'
import { buildSteps } from '../presenting/buildSteps.ts'
import { ShownSlide } from '../presenting/ShownSlide.tsx'

interface SharedDeck {
  title: string
  company: string
  mayComment: boolean
  slides: (DrawnSlide & { id: string })[]
}

const functions = {
  requestCode: 'deckora-deck-code',
  verifyCode: 'deckora-deck-session',
} as const

/** A presentation for whoever has its link. One for a single person asks for a code first. */
export default function SharedDeckPage() {
  const { token = '' } = useParams()
  const session = useVisitSession(token, functions)
  const { sessionToken, signOut } = session
  const [deck, setDeck] = useState<SharedDeck>()
  const [failure, setFailure] = useState<{ text: string; status?: number }>()
  // Loading and commenting share this call. Without an argument the body holds just the token; a
  // comment is added beside it. It is a new function only when the token or the session changes,
  // and that is what makes the deck load again.
  const ask = useCallback(
    (more: object = {}) =>
      callOutside<SharedDeck>('deckora-shared-deck', {
        body: { token, ...more },
        session: sessionToken,
      }),
    [token, sessionToken],
  )
  const load = useCallback(async () => {
    setFailure(undefined)
    try {
      setDeck(await ask())
    } catch (error) {
      const status = error instanceof PortalHttpError ? error.status : undefined
      setFailure({ text: (error as Error).message, status })
      // Only a session that was sent and refused is ended. A first visit without one also gets
      // 401, and there is nothing to sign out of then.
      if (status === 401 && sessionToken) signOut()
    }
  }, [ask, sessionToken, signOut])
  // Runs at the start and whenever `load` is a new function, thus also after a sign-in has brought
  // another session token.
  useEffect(() => void load(), [load])
  useEffect(() => {
    document.title = deck?.title ?? 'Presentation'
  }, [deck?.title])
  // Comes before the check for a deck, so a 401 on a later load asks for a code even when a deck
  // is already held.
  if (failure?.status === 401) {
    return (
      <VisitSignIn
        session={session}
        masthead={<p className="text-center font-semibold text-base">A presentation for you</p>}
        intro="Enter the address at which you got the link. We’ll send you a code."
        note="So nobody else opens it with your link."
      />
    )
  }
  // Other failures take the page only while no deck is held; one already loaded stays in view.
  if (failure && !deck) {
    // Trying again is offered where it may help: a 404 is final, while a 503, or an error without
    // a status such as a lost connection, gets the retry.
    const isFinal = failure.status !== undefined && failure.status < 500
    return (
      <OutsideMessage
        title="This presentation can’t be shown"
        onRetry={isFinal ? undefined : () => void load()}
      >
        {failure.text}
      </OutsideMessage>
    )
  }
  if (!deck) {
    return (
      <div
        role="status"
        aria-label="Loading"
        className="grid h-dvh place-items-center bg-neutral-950 text-white"
      >
        <span className="animate-appear-late">
          <Spinner className="size-6" />
        </span>
      </div>
    )
  }
  return (
    <ShownDeck
      token={token}
      deck={deck}
      onComment={(slideId, content) => ask({ comment: { slideId, content } })}
    />
  )
}

/** Whether the reader has drawn the page larger. */
const useEnlarged = () =>
  useSyncExternalStore(
    (tell) => {
      // Pinching fires `resize` on the visual viewport. The snapshot is a plain boolean, so the
      // page is drawn again only when the scale crosses 1.05, not at each step of the pinch.
      visualViewport?.addEventListener('resize', tell)
      return () => visualViewport?.removeEventListener('resize', tell)
    },
    () => (visualViewport?.scale ?? 1) > 1.05,
  )

/** A way of the finger that is no tap. */
const swipe = 40

function ShownDeck({
  token,
  deck: { title, company, slides, mayComment },
  onComment,
}: {
  token: string
  deck: SharedDeck
  onComment: (slideId: string, content: string) => Promise<unknown>
}) {
  /** Loaded anew, the page goes on with the slide that was open. */
  const [[index, step], setPlace] = useState(() => [
    Math.max(0, Math.min(slides.length - 1, readNumber(readEntry(token, 'slide'), 0))),
    0,
  ])
  // Only the index is stored, not the step, so a reloaded page shows its slide from step 0. The
  // stored index is clamped when read: 7 in a deck that now has five slides opens index 4.
  useEffect(() => writeEntry(token, 'slide', index), [token, index])
  const [isTalking, setTalking] = useState(false)
  // Where the finger or mouse went down; undefined when no gesture is being followed. A ref, as a
  // change needn't draw anything.
  const start = useRef<{ x: number; y: number }>(undefined)
  useFonts(useMemo(() => slideFonts(slides), [slides]))
  // Forward first plays the open slide's steps and then turns the page; back turns the page at
  // once. With two steps on slide 1, going forward gives [1, 0], [1, 1], [1, 2], then [2, 0].
  // Going back from there gives [1, 1e6], a step beyond any real count, so the slide is whole and
  // the next press forward leaves it. At either end the place stays as it is.
  const go = useCallback(
    (by: number) =>
      setPlace(([at, now]) => {
        const steps = buildSteps(slides[at]?.elements ?? []).length
        if (by > 0 && now < steps) return [at, now + 1]
        const next = Math.min(slides.length - 1, Math.max(0, at + by))
        // Back to a slide as it was left: whole.
        return next === at ? [at, now] : [next, by > 0 ? 0 : 1e6]
      }),
    [slides],
  )
  useEffect(() => {
    const follow = ({ key, target }: KeyboardEvent) => {
      const isPress = key === ' ' || key === 'Enter'
      // In a text field all keys belong to the typing. On a button only Space and Enter do, since
      // they press it; without this, Enter on a button would also turn the slide. Arrows still
      // work there.
      if ((target as Element).closest(isPress ? 'textarea, input, button' : 'textarea, input'))
        return
      if (['ArrowRight', ' ', 'PageDown', 'Enter'].includes(key)) go(1)
      if (['ArrowLeft', 'PageUp'].includes(key)) go(-1)
    }
    addEventListener('keydown', follow)
    return () => removeEventListener('keydown', follow)
  }, [go])
  const isEnlarged = useEnlarged()
  // Undefined in a deck without slides; the stage then shows a sentence instead, and the comment
  // form stays away.
  const slide = slides[index]
  const light = 'text-white hover:bg-white/15 hover:text-white'
  return (
    <main className="flex h-dvh flex-col bg-neutral-950 text-white">
      <header className="for-thumbs flex h-12 shrink-0 items-center gap-1 px-4">
        <OutsideTitle title={title} company={company} />
        {mayComment && (
          <IconButton
            icon={MessageSquare}
            label="Comment"
            className={light}
            onClick={() => setTalking(!isTalking)}
          />
        )}
        {/* Some phones have no full screen for pages. */}
        {document.fullscreenEnabled && (
          <IconButton
            icon={Maximize}
            label="Full screen"
            className={light}
            onClick={() => void document.documentElement.requestFullscreen()}
          />
        )}
      </header>
      <div
        // Small print is read with two fingers, and what is enlarged is moved with one.
        className={`min-h-0 flex-1 ${isEnlarged ? '' : 'touch-pan-y touch-pinch-zoom'}`}
        onPointerDown={({ clientX, clientY, isPrimary }) => {
          // A second finger isn't primary and clears the start, so the end of a pinch is not taken
          // for a tap or a swipe.
          start.current = isPrimary ? { x: clientX, y: clientY } : undefined
        }}
        onPointerUp={({ clientX, clientY, target, currentTarget }) => {
          const from = start.current
          start.current = undefined
          // Links, buttons and whatever is marked `data-stage-own` keep their own presses.
          if (!from || (target as Element).closest('[data-stage-own], a, button')) return
          const dx = clientX - from.x
          // Moving from x 300 to 240 gives -60, a swipe to the left, and goes forward. On an
          // enlarged page the same movement only shifts the view, so it ends here.
          if (Math.abs(dx) > swipe) return isEnlarged ? undefined : go(dx < 0 ? 1 : -1)
          if (Math.abs(clientY - from.y) > swipe) return
          // A tap near the left edge leads back.
          const { left, width } = currentTarget.getBoundingClientRect()
          // On a stage 400 wide, a tap 80 from its left edge goes back and one at 150 goes
          // forward.
          go(clientX - left < width * 0.25 ? -1 : 1)
        }}
      >
        {slide ? (
          <ShownSlide key={slide.id} slide={slide} step={step} />
        ) : (
          <p className="grid size-full place-items-center text-white/60">
            This presentation has no slides yet.
          </p>
        )}
      </div>
      {isTalking && slide && <CommentForm onSend={(content) => onComment(slide.id, content)} />}
      {slides.length > 0 && (
        <footer className="for-thumbs flex h-12 shrink-0 items-center justify-center gap-3 tabular-nums">
          <IconButton
            icon={ChevronLeft}
            label="Previous slide"
            className={light}
            disabled={index === 0}
            onClick={() => go(-1)}
          />
          {index + 1} / {slides.length}
          <IconButton
            icon={ChevronRight}
            label="Next slide"
            className={light}
            onClick={() => go(1)}
          />
        </footer>
      )}
    </main>
  )
}

/**
 * `state` is both the message shown and the lock: while it is “…” the button is disabled. The form
 * stays mounted when the slide changes, so a half-written comment is kept and goes to the slide
 * open at sending. A failure leaves the text in place to be sent again.
 */
function CommentForm({ onSend }: { onSend: (content: string) => Promise<unknown> }) {
  const [text, setText] = useState('')
  const [state, setState] = useState('')
  const send = async (event: FormEvent) => {
    event.preventDefault()
    setState('…')
    try {
      await onSend(text.trim())
      setText('')
      setState('Thank you. Your comment was sent.')
    } catch (error) {
      setState((error as Error).message)
    }
  }
  return (
    <form onSubmit={send} className="flex flex-wrap items-end gap-2 bg-neutral-900 p-3">
      <textarea
        aria-label="Comment on this slide"
        placeholder="What do you think of this slide?"
        rows={2}
        maxLength={10_000}
        value={text}
        onChange={({ target }) => setText(target.value)}
        className="min-w-0 flex-1 resize-none rounded-md bg-neutral-800 p-2 text-base outline-none"
      />
      <Button type="submit" disabled={!text.trim() || state === '…'}>
        <Send aria-hidden /> Send
      </Button>
      {state && (
        <p role="status" className="w-full text-sm text-white/70">
          {state}
        </p>
      )}
    </form>
  )
}
