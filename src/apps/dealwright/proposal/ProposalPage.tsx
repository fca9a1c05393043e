/*
 * Shows the proposal behind the token in the address and takes the customer's answer. Loading,
 * opening a document and answering all go through ask, to one function that gets a different body
 * for each. A failed load replaces the whole page, while a failed document or answer only adds a
 * notice below the proposal. Each new answer brings back the proposal, which then decides whether
 * the form still shows.
 */
import { CircleCheck } from 'lucide-react'
import { useCallback, useEffect, useState } from 'react'
import { useParams } from 'react-router'
import { callOutside, PortalHttpError } from '#core/outside/callOutside.ts'
import { OutsideButton } from '#core/outside/OutsideButton.tsx'
import { OutsideInput } from '#core/outside/OutsideForm.tsx'
import { OutsideMessage } from '#core/outside/OutsideMessage.tsx'
import { takeLostFocus } from '#core/outside/takeLostFocus.ts'
import { useTyped } from '#core/outside/useTyped.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { type Proposal, ProposalView } from './ProposalView.tsx'

const ask = <T,>(body: object) => callOutside<T>('dealwright-proposal', { body })
/**
 * The text is shown to the customer; what was thrown without being an Error gets the general
 * advice.
 */
const reasonOf = (error: unknown) =>
  error instanceof Error ? error.message : 'Check your connection and try again.'

/** A proposal for whoever has its link, with room for their answer. */
export default function ProposalPage() {
  const { token = '' } = useParams()
  const [proposal, setProposal] = useState<Proposal>()
  // A status below 500 is final, as asking again would bring the same refusal, so no retry is
  // offered. Server errors and lost connections can be tried again.
  const [failure, setFailure] = useState<{ text: string; isFinal: boolean }>()
  const [problem, setProblem] = useState<string>()
  // Bound to the token, so the effect below loads once for each token and not after every render.
  // It catches its own errors, so callers needn't.
  const load = useCallback(async () => {
    setFailure(undefined)
    try {
      setProposal((await ask<{ proposal: Proposal }>({ token })).proposal)
    } catch (error) {
      const isFinal = error instanceof PortalHttpError && error.status < 500
      setFailure({ text: reasonOf(error), isFinal })
    }
  }, [token])
  useEffect(() => void load(), [load])
  useEffect(() => {
    // An empty title falls back too, not just a missing one.
    document.title = proposal?.title || 'Proposal'
  }, [proposal])

  // Must come before the check for a proposal: after a failed first load there is none, and the
  // skeleton would stay forever.
  if (failure) {
    return (
      <OutsideMessage
        title="This proposal can’t be shown"
        onRetry={failure.isFinal ? undefined : load}
      >
        {failure.text}
      </OutsideMessage>
    )
  }
  if (!proposal) {
    return (
      <div role="status" aria-label="Loading" className="mx-auto max-w-xl space-y-4 px-5 py-16">
        <Skeleton className="h-10 w-2/3" />
        <Skeleton className="h-64 w-full" />
      </div>
    )
  }
  // The parameter hides the global document in here. The address is asked for on each click, and
  // the browser then leaves for it in the same tab.
  const open = async (document: string) => {
    setProblem(undefined)
    try {
      location.assign((await ask<{ url: string }>({ token, document })).url)
    } catch (error) {
      setProblem(reasonOf(error))
    }
  }
  // Doesn't reject, since load handles its own failure as well. AnswerForm relies on that to free
  // its buttons afterwards.
  const answer = async (given: object) => {
    setProblem(undefined)
    try {
      setProposal((await ask<{ proposal: Proposal }>({ token, answer: given })).proposal)
    } catch (error) {
      // Somebody answered in another window, or this very answer arrived and its reply got lost.
      if (error instanceof PortalHttpError && error.status === 409) return load()
      setProblem(reasonOf(error))
    }
  }
  return (
    <main className="mx-auto flex max-w-xl flex-col gap-8 px-5 py-12 text-lg">
      <ProposalView proposal={proposal} onOpen={open} />
      {problem && <Notice tone="destructive">{problem}</Notice>}
      {proposal.answer ? (
        <p
          ref={takeLostFocus}
          tabIndex={-1}
          className="flex items-center gap-2 font-medium outline-none"
        >
          <CircleCheck aria-hidden className="size-5 text-success" />
          {proposal.answer === 'approved' ? 'Accepted' : 'Declined'}
          {proposal.answeredBy && ` by ${proposal.answeredBy}`}
        </p>
      ) : (
        proposal.asksForAnswer && (
          <AnswerForm
            link={token}
            takesComment={proposal.takesComment === true}
            onAnswer={answer}
          />
        )
      )}
    </main>
  )
}

interface AnswerFormProps {
  link: string
  takesComment: boolean
  onAnswer: (answer: { approves: boolean; name: string; reason: string }) => Promise<void>
}

function AnswerForm({ link, takesComment, onAnswer }: AnswerFormProps) {
  // Bound to the link, so that what is typed belongs to this proposal.
  const [typed, setTyped] = useTyped(link, 'answer', { name: '', reason: '' })
  const { name, reason } = typed
  /** Which answer is on its way. */
  const [given, setGiven] = useState<boolean>()
  // The name goes out trimmed, the reason as typed. The buttons are freed after a failure too, so
  // the customer can try again.
  const give = async (approves: boolean) => {
    setGiven(approves)
    await onAnswer({ approves, name: name.trim(), reason })
    setGiven(undefined)
  }
  // A name of spaces alone doesn't count. While either answer is on its way both buttons are
  // disabled, so a second one can't follow it.
  const canAnswer = name.trim() !== '' && given === undefined
  return (
    <form
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page.
        event.preventDefault()
        if (canAnswer) void give(true)
      }}
      className="flex flex-col gap-3"
    >
      <OutsideInput
        aria-label="Your name"
        placeholder="Your name"
        autoComplete="name"
        value={name}
        onChange={({ target }) => setTyped({ ...typed, name: target.value })}
      />
      {takesComment && (
        <OutsideInput
          aria-label="A word to it"
          placeholder="A word to it, if you like"
          value={reason}
          onChange={({ target }) => setTyped({ ...typed, reason: target.value })}
        />
      )}
      <OutsideButton type="submit" busy={given === true} disabled={!canAnswer}>
        Accept
      </OutsideButton>
      <OutsideButton
        type="button"
        variant="secondary"
        busy={given === false}
        disabled={!canAnswer}
        onClick={() => void give(false)}
      >
        Decline
      </OutsideButton>
    </form>
  )
}
