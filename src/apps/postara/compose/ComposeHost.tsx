/*
 * Keeps one open letter and one held letter above the views, so that both outlast a change of
 * view. A letter starts in begin or restoreCompose, is written in ComposeWindow and comes back
 * through send. From there it is handed to the server and, unless scheduled, held for the undo
 * bar; without a connection, or with files still to upload, it goes into the outbox on this
 * device. The bar ends in confirm, which sends the letter, or in undo, which tries to call it back
 * and open it again.
 */
import { type ReactNode, Suspense, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { whenIdle } from '#core/apps/suiteApps.ts'
import { toBackendError } from '#core/data/errors.ts'
import { queryClient } from '#core/data/queries.ts'
import { lazyView } from '#core/ui/lazyView.ts'
import { toast } from '#core/ui/toast.tsx'
import { parseAddresses } from '#lib/mail/addresses.ts'
import { escapeHtml } from '#lib/text.ts'
import { enqueue, watchOutbox } from '../outbox/deviceOutbox.ts'
import {
  cancelSend,
  handOver,
  type LetterFields,
  type ScheduledSend,
  sendNow,
} from '../outbox/sendMail.ts'
import { tellSent } from '../outbox/tellSent.ts'
import { useMailAccounts } from '../records/accounts.ts'
import { threadQuery } from '../records/threads.ts'
import { useMailPreferences } from '../settings/preferences.ts'
import { readPrivacy } from '../settings/privacy.ts'
import { t } from '../texts/useMailLocale.tsx'
import { answerDraft, asWritten, blankDraft, type ComposeDraft, joinQuote } from './composeDraft.ts'
import { saveLeftLetter } from './draftSaver.ts'
import { quoteUnder, quoteUnderDraft } from './quoteUnder.ts'
import { UndoSendBar } from './UndoSendBar.tsx'
import { ComposeContext, type ComposeState } from './useCompose.ts'

/**
 * The window's code is a chunk of its own. It is fetched early, when the page is idle, so that it
 * is at hand if the connection goes later.
 */
const ComposeWindow = lazyView(() => import('./ComposeWindow.tsx'))

interface Open {
  accountId: string | null
  draft: ComposeDraft
  draftId: string
  /** By which its letter is known however often it is handed over. Written on, it is another one. */
  key: string
  /** Nothing keeps it yet, though nobody has changed it. */
  isLoose?: boolean
  /** What stands below the letter's own text. It may still be asked for; the letter waits for it. */
  quote: Promise<string>
}
/**
 * One settled promise serves the letters that quote nothing, so send can await a quote in either
 * case.
 */
const noQuote = Promise.resolve('')
/**
 * For a letter that was handed over once and is opened again. The new key makes it another letter
 * to the server, while the kept draftId leaves it the same draft, and being loose has the window
 * save it without waiting for a change.
 */
const writtenOn = (open: Open): Open => ({ ...open, key: crypto.randomUUID(), isLoose: true })

type ComposeArguments = Parameters<ComposeState['openCompose']>

/**
 * Pairs what the server queued with the letter as it was written, so that undo or a failed send
 * can open it again.
 */
interface Held {
  send: ScheduledSend
  open: Open
}

/** Holds the letter that is written, and those that are about to leave, while the views change. */
export function ComposeHost({ children }: { children: ReactNode }) {
  const { accountId, accounts, ownAddresses, demoMode } = useMailAccounts()
  const { preferences } = useMailPreferences()
  const [open, setOpen] = useState<Open>()
  const [held, setHeld] = useState<Held>()

  // The arrow returns what watchOutbox gives back, which React runs as the cleanup.
  useEffect(
    () =>
      watchOutbox(({ sent, failed }) => {
        if (sent > 0) toast.success(t('offline.sent', { count: sent }))
        if (failed > 0) toast.error(t('offline.failed', { count: failed }))
      }),
    [],
  )

  // Whoever loses the connection, as on a train, still writes.
  useEffect(() => {
    whenIdle(ComposeWindow.preload)
  }, [])

  // Reduced to yes or no, so that switching between two mailboxes doesn't look for a left letter
  // again. Going from none to one does.
  const mayHaveLeft = accountId !== null
  useEffect(() => {
    if (!mayHaveLeft) return
    saveLeftLetter().then(
      (isFound) => isFound && toast.info(t('compose.unsaved')),
      // It stays on this device.
      () => {},
    )
  }, [mayHaveLeft])

  // Builds a letter without showing it, which lets openCompose put it on screen and answerAtOnce
  // send it straight away. The recipients, subject and text that are passed in replace what the
  // draft began with.
  const begin = useCallback(
    async (
      ...[mode, row, { message, text, to, cc, subject } = {}]: ComposeArguments
    ): Promise<Open> => {
      // A row of the list knows nothing of its mails.
      const thread =
        row && !row.messages && !demoMode
          ? ((await queryClient.ensureQueryData(threadQuery(row.id)).catch(() => null)) ?? row)
          : row
      // A named message is answered, otherwise the last one of the thread. If the thread couldn't
      // be fetched the bare row is used; when it has no mails either, nothing is quoted.
      const answered = message ?? thread?.messages?.at(-1)
      const draft = thread ? answerDraft(mode, thread, ownAddresses, answered) : blankDraft(mode)
      draft.trackOpen = readPrivacy(accountId, 'readReceipts')
      if (to) draft.to = parseAddresses(to).people
      if (cc) draft.cc = parseAddresses(cc).people
      if (subject) draft.subject = subject
      if (text)
        draft.body = text
          .split('\n')
          .map((line) => `<p>${escapeHtml(line)}</p>`)
          .join('')
      // The quote is passed on as a promise and not awaited, so the window doesn't wait for it.
      return {
        accountId,
        draft,
        draftId: crypto.randomUUID(),
        key: crypto.randomUUID(),
        quote: mode === 'new' || !answered || demoMode ? noQuote : quoteUnder(mode, answered),
      }
    },
    [ownAddresses, accountId, demoMode],
  )
  const openCompose = useCallback(
    async (...asked: ComposeArguments) => setOpen(await begin(...asked)),
    [begin],
  )
  // A quote that is passed in, even an empty one, is used as it is and marks the letter as loose.
  // Without one, the quote is looked up from the draft.
  const restoreCompose = useCallback<ComposeState['restoreCompose']>(
    (draft, draftId = crypto.randomUUID(), quote) =>
      setOpen({
        accountId,
        draft,
        draftId,
        key: crypto.randomUUID(),
        isLoose: quote !== undefined,
        quote: quote === undefined ? quoteUnderDraft(draft) : Promise.resolve(quote),
      }),
    [accountId],
  )
  const closeCompose = useCallback(() => setOpen(undefined), [])

  // Sends a held letter for good. It runs when the undo bar confirms, and also when the next
  // letter is sent while this one is still held.
  const confirm = async ({ send, open: written }: Held) => {
    // Compared by id, because another letter may have taken the place by now and its bar must
    // stay.
    setHeld((now) => (now?.send.id === send.id ? undefined : now))
    try {
      tellSent(await sendNow(send))
    } catch (cause) {
      const error = toBackendError(cause)
      // The letter waits on the server, and leaves from there.
      if (error.kind === 'network') return
      // A letter is offered for opening again unless its fate is "uncertain". It would get a new
      // key then, and if the first one did arrive, people would receive it twice.
      toast.error(t('send.failed'), {
        description: error.message.slice(0, 240),
        ...(error.code !== 'uncertain' && {
          action: { label: t('send.openAgain'), onClick: () => setOpen(writtenOn(written)) },
        }),
      })
    }
  }
  // Lets the undo bar, whenever it confirms, reach the confirm of the latest draw.
  const confirmHeld = useRef(confirm)
  confirmHeld.current = confirm

  // Takes a letter from the window or from answerAtOnce. It closes the window itself once the
  // letter is queued or kept; an error it throws leaves the window open, and ComposeWindow reports
  // it.
  const send = async (written: Open, files: File[], later?: Date) => {
    if (demoMode) {
      setOpen(undefined)
      toast.success(t('demo.sent'))
      return
    }
    const { accountId: from, draft, draftId, key, quote } = written
    if (!from) throw new Error(t('send.noAccount'))
    // The quote is joined on here, after the wait for it, and never becomes part of the draft. If
    // it can't be had, the await throws before anything is handed over.
    const letter: LetterFields = {
      account_id: from,
      to: draft.to,
      cc: draft.cc,
      bcc: draft.bcc,
      subject: draft.subject,
      body_html: joinQuote(asWritten(draft.body), await quote),
      attachments: draft.attachments,
      reply_to_thread_id: draft.replyToThreadId ?? null,
      reply_to_message_id: draft.replyToMessageId ?? null,
      draft_id: draftId,
      idempotency_key: key,
      track_open: draft.trackOpen === true,
    }
    // Another one may be open meanwhile.
    const close = () => setOpen((now) => (now?.draftId === draftId ? undefined : now))
    // Closes after the outbox has taken the letter, so that a failure to store it leaves the text
    // on screen.
    const keep = async () => {
      await enqueue(letter, files, later)
      close()
      toast.info(t('offline.title'), { description: t('offline.kept') })
    }
    // Its files wait for a connection, and so does the letter.
    if (files.length > 0) return keep()
    // A scheduled letter has its own time and gets a delay of 0. The others wait for the chosen
    // delay, during which they can be taken back.
    const { undoDelay } = preferences
    try {
      // What is about to leave isn't held back a second time by the next one.
      if (held) void confirm(held)
      const queued = await handOver(letter, { later, delay: later ? 0 : undoDelay })
      // Another device sent it meanwhile, and it doesn't go out a second time.
      if (queued.idempotency_key !== key) throw new Error(t('send.leftMeanwhile'))
      close()
      if (later) toast.success(t('send.scheduled'))
      else setHeld({ send: queued, open: written })
    } catch (cause) {
      // A lost connection sends the letter to the outbox under the same key, by which it is known
      // again if the first try did arrive. Other errors go on to the caller.
      if (toBackendError(cause).kind !== 'network') throw cause
      await keep()
    }
  }

  // Through this ref answerAtOnce reaches a send that knows the current held letter and settings,
  // while its own identity changes with begin alone.
  const latestSend = useRef(send)
  latestSend.current = send
  const answerAtOnce = useCallback<ComposeState['answerAtOnce']>(
    async (mode, thread, text) => latestSend.current(await begin(mode, thread, { text }), []),
    [begin],
  )

  // The bar goes before the answer is there. A cancel that fails is treated as too late, since the
  // letter may already have left, and it isn't opened again.
  const undo = async ({ send: queued, open: written }: Held) => {
    setHeld(undefined)
    const isBack = await cancelSend(queued.id).catch(() => false)
    if (isBack) setOpen(writtenOn(written))
    else toast.info(t('scheduled.toast.cancelTooLate'))
  }

  // Tells the views whether a letter is open but not what is in it, so typing in the window
  // doesn't draw them again.
  const state = useMemo(
    (): ComposeState => ({
      composeOpen: open !== undefined,
      openCompose,
      answerAtOnce,
      restoreCompose,
      closeCompose,
    }),
    [open, openCompose, answerAtOnce, restoreCompose, closeCompose],
  )
  // The draftId as key gives another draft a fresh window instead of the state of the last one. On
  // sending, the window's draft is laid over the open letter, which keeps the mailbox, the key and
  // the quote it began with.
  return (
    <ComposeContext value={state}>
      {children}
      {/* The mailbox stays while its code loads. */}
      <Suspense>
        {open && (
          <ComposeWindow
            key={open.draftId}
            account={accounts.find(({ id }) => id === open.accountId)}
            draft={open.draft}
            draftId={open.draftId}
            isLoose={open.isLoose}
            quote={open.quote}
            onClose={closeCompose}
            onSend={(draft, files, later) => send({ ...open, draft }, files, later)}
          />
        )}
      </Suspense>
      {held && (
        <UndoSendBar
          key={held.send.id}
          delay={preferences.undoDelay}
          onUndo={() => undo(held)}
          onConfirm={() => confirmHeld.current(held)}
        />
      )}
    </ComposeContext>
  )
}
