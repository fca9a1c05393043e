/*
 * Leads an invited person through an assessment, from the welcome to the end. The server's answer
 * to each call is a visit, and its state decides which screen is shown; the page doesn't work out
 * the next state itself. Opening, beginning and asking each replace the visit as a whole. While
 * the test runs, Taking joins the answers and the clock of useTaking with the open question, which
 * is kept in the address. When the taking ends, the visit is opened anew to learn what comes next.
 */
import { CircleCheck } from 'lucide-react'
import { useCallback, useEffect, useState } from 'react'
import { useParams } from 'react-router'
import { OutsideMessage } from '#core/outside/OutsideMessage.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
import { modesFor } from '#lib/assessments/accommodations.ts'
import { Clock } from './Clock.tsx'
import { TestRunner } from './TestRunner.tsx'
import { useSignals } from './useSignals.ts'
import { useTaking } from './useTaking.ts'
import { callQuiz, isRefusal, type Running, sendLeftBehind, type Visit } from './visit.ts'
import { Welcome } from './Welcome.tsx'

/** An assessment, for whoever was invited to it. */
export default function QuizPage() {
  const { token = '' } = useParams()
  const [visit, setVisit] = useState<Visit>()
  const [failure, setFailure] = useState<Error>()
  const load = useCallback(async () => {
    setFailure(undefined)
    try {
      // Waited for before the visit is opened, so the state that comes back is not older than this
      // sending. If it fails, the visit isn't opened and the failure is shown.
      await sendLeftBehind(token)
      setVisit(await callQuiz<Visit>({ action: 'open', token }))
    } catch (error) {
      setFailure(error as Error)
    }
  }, [token])
  // The void keeps the promise from being returned, since an effect may return only a function for
  // cleaning up.
  useEffect(() => void load(), [load])
  // Whoever waits for the day, or for an answer to what they asked, sees it without loading the page anew.
  const isWaiting =
    visit?.state === 'early' || (visit?.state === 'ready' && visit.request?.status === 'pending')
  // Asks again every 20 seconds while waiting, and at once when the tab comes back into view. Once
  // the state no longer waits, the cleanup stops both.
  useEffect(() => {
    if (!isWaiting) return
    // Skips hidden tabs. A failed look is dropped in silence and leaves the screen as it is,
    // because the next one comes by itself.
    const look = () =>
      document.visibilityState === 'visible' &&
      callQuiz<Visit>({ action: 'open', token }).then(setVisit, () => {})
    const timer = setInterval(look, 20_000)
    document.addEventListener('visibilitychange', look)
    return () => {
      clearInterval(timer)
      document.removeEventListener('visibilitychange', look)
    }
  }, [token, isWaiting])
  // Not every state of a visit carries a title, and before the first answer there is no visit at
  // all.
  const title = visit && 'title' in visit ? visit.title : 'Assessment'
  useEffect(() => {
    document.title = title
  }, [title])
  // A failure leaves the visit in place, so the welcome stays open with the message in it and the
  // person can try again.
  const call = async (body: object) => {
    setFailure(undefined)
    try {
      setVisit(await callQuiz<Visit>({ token, ...body }))
    } catch (error) {
      setFailure(error as Error)
    }
  }

  if (!visit) {
    if (!failure) {
      return (
        <div role="status" aria-label="Loading" className="grid min-h-dvh place-items-center">
          <Spinner className="size-6" />
        </div>
      )
    }
    // Reached only when the first opening failed. A refusal gets no button to try again; other
    // failures do.
    return (
      <OutsideMessage
        title="This assessment can’t be shown"
        onRetry={isRefusal(failure) ? undefined : load}
      >
        {failure.message}
      </OutsideMessage>
    )
  }
  switch (visit.state) {
    case 'closed':
      return <OutsideMessage title="This assessment isn’t open">{visit.reason}</OutsideMessage>
    case 'running':
      // Ending loads the visit again, and the state that comes back replaces this screen.
      return <Taking token={token} visit={visit} onEnd={load} />
    case 'done':
      return (
        <OutsideMessage
          icon={<CircleCheck aria-hidden className="mb-4 size-10 text-success" />}
          title={visit.ended_by === 'time' ? 'Time is up' : 'Thank you'}
        >
          <p className="whitespace-pre-wrap">
            {visit.completion ||
              `${visit.company} has all your answers, and will get back to you. You can close this page.`}
          </p>
          {visit.result && (
            <p className="mt-4 font-medium text-foreground">
              You reached {visit.result.percentage}%.
            </p>
          )}
        </OutsideMessage>
      )
    // The states before the test, such as ready and early.
    default:
      return (
        <Welcome
          link={token}
          visit={visit}
          error={failure?.message}
          onBegin={async () => {
            // Comes before the call because browsers grant full screen only shortly after a click,
            // and waiting for the server could use that up. Where it is missing or refused, the
            // test begins all the same.
            if (visit.notes.fullscreenEnforce)
              await document.documentElement.requestFullscreen?.().catch(() => {})
            await call({ action: 'begin' })
          }}
          onAsk={(asked) => call({ action: 'ask', ...asked })}
        />
      )
  }
}

/**
 * The address counts from 1, the code from 0: "#3" gives 2. No hash or one that is no number gives
 * 0, and so does a negative one.
 */
const readPlace = () => Math.max(0, (Number.parseInt(location.hash.slice(1), 10) || 1) - 1)

/** The address says which question is open: it is there again after a reload, and the browser's "Back" leads to the one before. */
function usePlace() {
  const [place, setPlace] = useState(readPlace)
  useEffect(() => {
    const goBack = () => setPlace(readPlace())
    addEventListener('popstate', goBack)
    return () => removeEventListener('popstate', goBack)
  }, [])
  const goTo = (next: number) => {
    // Passes on the state that is already there, since the router keeps its own data in it.
    // Writing an entry this way fires no popstate, so the place has to be set by hand as well.
    history.pushState(history.state, '', `#${next + 1}`)
    setPlace(next)
  }
  return [place, goTo] as const
}

interface TakingProps {
  token: string
  visit: Running
  onEnd: () => void
}

function Taking({ token, visit, onEnd }: TakingProps) {
  const taking = useTaking(token, visit, onEnd)
  const { answers, clock, endTime, state, refusal, replaced } = taking
  const { give, note, submit, sendNow } = taking
  const [isSubmitting, setSubmitting] = useState(false)
  const at = usePlace()
  useSignals(visit.notes, note)
  // Stays set after a lost connection, which changes the notice below to say that the handing in
  // is still to come.
  const handIn = () => {
    setSubmitting(true)
    submit()
  }
  // Only one notice is shown, and the order ranks them: a refusal first, then a lost connection,
  // then the end of the time, then answers taken over from another window.
  const notice = refusal ? (
    <Notice tone="destructive" className="mb-5 text-base">
      {refusal}
    </Notice>
  ) : state === 'waiting' ? (
    <Notice
      tone="warning"
      className="mb-5 text-base"
      actions={
        <button type="button" className="underline" onClick={sendNow}>
          Try now
        </button>
      }
    >
      {isSubmitting
        ? 'There is no connection. The test is handed in as soon as there is one: leave this page open.'
        : 'There is no connection. Go on: your answers wait on this device and are sent by themselves.'}
    </Notice>
  ) : clock.isUp ? (
    <Notice className="mb-5 text-base">Time is up. Your answers are being handed in.</Notice>
  ) : replaced.length > 0 ? (
    <Notice className="mb-5 text-base">
      You have gone on in another window. Its answers stand here now.
    </Notice>
  ) : undefined
  // A refusal ends the submitting state for the runner, though isSubmitting itself stays true.
  return (
    <TestRunner
      title={visit.title}
      company={visit.company}
      logo={visit.logo}
      paper={visit.paper}
      answers={answers}
      onGive={give}
      onSubmit={handIn}
      isSubmitting={isSubmitting && !refusal}
      modes={modesFor(visit.granted)}
      at={at}
      clock={
        <Clock
          endsAt={clock.endsAt}
          ahead={clock.ahead}
          isHidden={modesFor(visit.granted).includes('calm')}
          onEnd={endTime}
        />
      }
      notice={notice}
    />
  )
}
