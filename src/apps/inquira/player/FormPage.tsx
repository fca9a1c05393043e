/*
 * Opens a published form by the slug in its address and sends the visitor's answers step by step.
 * `FormPage` reads the visit kept on the device, fetches the form and hands both to `Visited`.
 * There, each step of the player is numbered, kept with the visit and put in a queue, whose state
 * and refusals decide what stands above the question and on the last screen. Once the backend
 * reports the answers as sent, the kept entries are removed and the visit is not written again.
 */
import { useCallback, useEffect, useRef, useState } from 'react'
import { useParams } from 'react-router'
import { callOutside, PortalHttpError } from '#core/outside/callOutside.ts'
import { OutsideButton } from '#core/outside/OutsideButton.tsx'
import { OutsideMessage } from '#core/outside/OutsideMessage.tsx'
import { readEntry, removeEntries, writeEntry } from '#core/outside/visitStorage.ts'
import { openAnswerQueue, type QueueState } from '#core/questions/answerQueue.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
import type { FormQuestion } from '#lib/forms/form.ts'
import { preferred } from '#lib/forms/languages.ts'
import type { PlayerWords } from '#lib/forms/playerWords.ts'
import type { Mistake } from '#lib/forms/validateAnswer.ts'
import { readObject } from '#lib/read.ts'
import { Ending, FormPlayer } from './FormPlayer.tsx'
import { formLook } from './formLook.ts'
import { usePlayer } from './usePlayer.ts'
import { useWayBack } from './useWayBack.ts'
import {
  isRefusal,
  keepVisit,
  type OpenForm,
  readVisit,
  type SentStep,
  sendFile,
  sendStep,
  type Visit,
} from './visit.ts'

/** A published form, for whoever has its link. */
export default function FormPage() {
  const { slug = '' } = useParams()
  // Set together, because `Visited` takes its first state from both when it mounts and doesn't
  // read it from them again.
  const [begun, setBegun] = useState<{ open: OpenForm; visit: Visit }>()
  const [failure, setFailure] = useState<Error>()
  // Also runs on retry. Clearing the failure first brings the spinner back in the meantime.
  const load = useCallback(async () => {
    setFailure(undefined)
    try {
      const visit = await readVisit(slug)
      // The kept version goes along with the request; from then on `Visited` uses the one in the
      // reply.
      const body = { slug, version: visit.version }
      setBegun({ open: await callOutside<OpenForm>('inquira-form', { body }), visit })
    } catch (error) {
      setFailure(error as Error)
    }
  }, [slug])
  useEffect(() => void load(), [load])

  if (failure) {
    // Closed, in the visitor's own language, which may run the other way.
    if (isRefusal(failure)) return <OutsideMessage title={`\u2068${failure.message}\u2069`} />
    // Other failures may pass, so here the visitor can try again, unlike after a refusal.
    return (
      <OutsideMessage title="This form can’t be shown" onRetry={load}>
        {failure.message}
      </OutsideMessage>
    )
  }
  return begun ? (
    <Visited slug={slug} {...begun} />
  ) : (
    <div role="status" aria-label="Loading" className="grid min-h-dvh place-items-center">
      <Spinner className="size-6" />
    </div>
  )
}

interface VisitedProps {
  slug: string
  open: OpenForm
  visit: Visit
}

function Visited({ slug, open, visit: begun }: VisitedProps) {
  const { form, version, languages, translations, words } = open
  // A ref, so that a step or an upload reads the newest values at once, without waiting for a
  // render.
  const visit = useRef<Visit>({ ...begun, version })
  // The language kept from before wins if the form still offers it, then the best match for the
  // browser's languages, then the form's own. A kept `fr` on a form that now has `en` and `de` is
  // passed over.
  const [language, setLanguage] = useState(
    () =>
      languages.find(({ code }) => code === begun.language)?.code ??
      preferred(
        languages.map(({ code }) => code),
        navigator.languages,
      ) ??
      form.language,
  )
  const [fileNames, setFileNames] = useState(begun.fileNames)
  const [state, setState] = useState<QueueState>('idle')
  const [refusal, setRefusal] = useState<string>()
  const [isSent, setSent] = useState(false)
  // Changes the ref and the device's copy together, so a reload goes on from the same values.
  const keep = (values: Partial<Visit>) => {
    visit.current = { ...visit.current, ...values }
    keepVisit(slug, visit.current)
  }

  // A holder that stays the same over all renders. The player below needs the queue for its steps,
  // and the queue needs the player's `correct`, so the queue is filled in later, by an effect.
  const [queue] = useState(() => ({
    current: undefined as ReturnType<typeof openQueue> | undefined,
  }))
  const player = usePlayer({
    form,
    start: begun.pass,
    onStep: ({ answers, others }, isFinal) => {
      // Has to come before `put`, which reads the number back: a visit at step 2 sends this one as
      // step 3. Since the number is kept, it goes on rising after a reload.
      keep({ step: visit.current.step + 1 })
      // `send` below reads its entry under this same key, `answers`.
      queue.current?.put('answers', {
        slug,
        version,
        visit: visit.current.secret,
        step: visit.current.step,
        isFinal,
        answers,
        others,
        language,
      })
    },
  })
  const { correct, pass } = player
  useWayBack(player, isSent)
  const openQueue = () =>
    openAnswerQueue<SentStep, { isSent: boolean }>({
      kept: {
        read: () => readObject(readEntry(slug, 'queue')) as Record<string, SentStep>,
        write: (entries) => writeEntry(slug, 'queue', entries),
      },
      send: ({ answers }) => sendStep(answers!),
      onReply: (reply) => {
        // Replies to the steps in between change nothing here.
        if (!reply.isSent) return
        // The next one who takes this device begins anew.
        removeEntries(slug, '')
        setSent(true)
      },
      isFinal: isRefusal,
      // Every change of state clears the last refusal, so it doesn't outlive a new try. A refusal
      // that names a question becomes that question's mistake, through `correct`; any other is
      // shown as a notice and in the ending.
      onState: (next, error) => {
        setState(next)
        setRefusal(undefined)
        if (next !== 'refused' || !(error instanceof PortalHttpError)) return
        const { questionId, key } = error.body
        if (typeof questionId === 'string') {
          correct(questionId, { text: error.message, key: key as Mistake['key'] })
        } else setRefusal(error.message)
      },
    })
  // biome-ignore lint/correctness/useExhaustiveDependencies: one queue for the whole visit.
  useEffect(() => {
    // Opened in an effect so that unmounting can close it. The flush sends what was still waiting
    // from before, without needing a new answer first.
    const opened = openQueue()
    queue.current = opened
    void opened.flush()
    return opened.close
  }, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: kept whenever something was answered.
  useEffect(() => {
    // By the time `isSent` is true the entries have been removed. Keeping the visit again would
    // leave these answers for the next person at the device.
    if (!isSent) keep({ pass, language, fileNames })
  }, [pass, language, fileNames, isSent])
  // `||` rather than `??`, so that an empty translation falls back to the title as well.
  const title = translations[language]?.['form.title'] || form.title
  useEffect(() => {
    document.title = title
  }, [title])
  // The page's body lies outside the form's own element, so its background, and the browser's
  // theme colour, are set by hand.
  useEffect(() => {
    const { around } = formLook(form.theme)
    document.body.style.background = around
    document.querySelector('meta[name=theme-color]')?.setAttribute('content', around)
  }, [form.theme])

  // A refusal goes before the word about the connection, as it is what the visitor has to act on.
  const notice = (own: PlayerWords) => {
    if (refusal)
      return (
        <Notice tone="destructive" className="mb-6 text-base">
          {refusal}
        </Notice>
      )
    if (state !== 'waiting') return null
    return (
      <Notice tone="warning" className="mb-6 text-base">
        {own.offline}
      </Notice>
    )
  }
  // Tells four cases apart: sent, refused, waiting for a connection, and on its way. The order
  // counts, since a refusal must be met before the spinner, which would otherwise turn without
  // end.
  const ending = (own: PlayerWords, last: FormQuestion | undefined) => {
    if (isSent) {
      const { redirectUrl } = form.settings
      return (
        <>
          <Ending question={last} words={own} />
          {redirectUrl && /^https:\/\//.test(redirectUrl) && (
            <a
              href={redirectUrl}
              className="mx-auto mt-6 text-primary underline underline-offset-4"
            >
              {own.continue}
            </a>
          )}
        </>
      )
    }
    // Nobody is thanked for what wasn't taken. What is too long, say, can still be changed.
    if (refusal) {
      return (
        <OutsideButton variant="secondary" className="mx-auto" onClick={player.back}>
          {own.back}
        </OutsideButton>
      )
    }
    // Submitting here tries the waiting entry again and makes no new step, so the step number
    // stays the same.
    return state === 'waiting' ? (
      <OutsideButton variant="secondary" className="mx-auto" onClick={() => queue.current?.flush()}>
        {own.submit}
      </OutsideButton>
    ) : (
      <div role="status" aria-label={own.submit} className="grid place-items-center">
        <Spinner className="size-7" />
      </div>
    )
  }

  return (
    <main className="contents">
      <FormPlayer
        form={form}
        player={player}
        languages={languages}
        translations={translations}
        words={words[language]!}
        language={language}
        onLanguage={setLanguage}
        fileNames={fileNames}
        onFile={async (question, file) => {
          // The name is filed under the id that the upload returned. The state change then makes
          // the effect above keep it, so it is still known after a reload.
          const id = await sendFile({ slug, version, secret: visit.current.secret }, question, file)
          setFileNames((names) => ({ ...names, [id]: file.name }))
          return id
        }}
        notice={notice}
        ending={ending}
        className="min-h-dvh"
      />
    </main>
  )
}
