/*
 * Shows a folded form in which somebody asks for accommodations before a test, with the state of
 * an earlier request above it. The ticked names, the reason and the offer of a document are
 * gathered here and handed to onAsk as one object; the sending is up to the caller. The reason is
 * kept through useTyped under the link, while the other fields live only as long as the component.
 */
import { useState } from 'react'
import { OutsideButton } from '#core/outside/OutsideButton.tsx'
import { useTyped } from '#core/outside/useTyped.ts'
import { answerFieldClass } from '#core/questions/answerClass.ts'
import { cn } from '#core/ui/cn.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { accommodations } from '#lib/assessments/accommodations.ts'
import { sentenceList } from '#lib/text.ts'
import type { Visit } from './visit.ts'

export interface AskedFor {
  /**
   * The names as they stand in the list of accommodations, in the order in which they were ticked.
   */
  accommodations: string[]
  reason: string
  hasPapers: boolean
}

interface AskForTimeProps {
  /** By which link they came, if they did. */
  link: string
  /**
   * Taken from the two states of a visit that come before the test begins, so the type follows
   * Visit when that changes.
   */
  request: Extract<Visit, { state: 'ready' | 'early' }>['request']
  onAsk: (asked: AskedFor) => Promise<unknown>
}

/**
 * Looked up by the status of the request, so its keys have to match the statuses that the server
 * sends.
 */
const answers: Record<string, string> = {
  pending:
    'You have asked for this. Wait with “Begin” until somebody has answered: the answer stands here, also when you come back later with the same link.',
  approved: 'This was granted.',
  denied: 'This was not granted.',
}

/** For whoever needs more time, or another look. Only a few people read why. */
export function AskForTime({ link, request, onAsk }: AskForTimeProps) {
  const [chosen, setChosen] = useState<string[]>([])
  const [reason, setReason, forget] = useTyped(link, 'reason', '')
  // Fixed at the first render: the form starts unfolded if a reason was already there. Following
  // the reason itself would let each change of it between empty and filled set the fold anew.
  const [wasTyped] = useState(reason !== '')
  const [hasPapers, setPapers] = useState(false)
  const [isBusy, setBusy] = useState(false)
  return (
    <details open={wasTyped || undefined} className="mt-8 border-t pt-5 text-base">
      <summary className="cursor-pointer font-medium">
        Do you need more time, or another form of the test?
      </summary>
      {request && (
        <Notice tone={request.status === 'approved' ? 'success' : 'info'} className="mt-4">
          {sentenceList(request.accommodations)}: {answers[request.status]} {request.note}
        </Notice>
      )}
      <form
        className="mt-4 flex flex-col gap-4"
        onSubmit={async (event) => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault()
          // The button is disabled when nothing is ticked, and this holds the same rule for the
          // submit itself. It also stops a second request while one is on its way.
          if (chosen.length === 0 || isBusy) return
          setBusy(true)
          // The button is freed whether onAsk succeeds or fails. A rejection still goes on from
          // here and skips the line below.
          await onAsk({ accommodations: chosen, reason, hasPapers }).finally(() => setBusy(false))
          forget()
        }}
      >
        <p className="text-muted-foreground">
          With a disability, or for another reason, you can ask for this. Only the admins of the
          assessments read it, and it has no part in your result.
        </p>
        <fieldset className="flex flex-col gap-1">
          <legend className="sr-only">What you need</legend>
          {accommodations.map(({ name }) => (
            <label key={name} className="flex min-h-11 items-center gap-2.5">
              <input
                type="checkbox"
                checked={chosen.includes(name)}
                onChange={() =>
                  setChosen(
                    chosen.includes(name) ? chosen.filter((c) => c !== name) : [...chosen, name],
                  )
                }
                className="size-4 accent-(--primary-fill)"
              />
              {name}
            </label>
          ))}
        </fieldset>
        <label className="flex flex-col gap-1.5">
          Why, if you want to say it
          <textarea
            rows={3}
            maxLength={5000}
            value={reason}
            onChange={(event) => setReason(event.target.value)}
            className={cn(answerFieldClass, 'py-2')}
          />
        </label>
        <label className="flex min-h-11 items-center gap-2.5">
          <input
            type="checkbox"
            checked={hasPapers}
            onChange={() => setPapers(!hasPapers)}
            className="size-4 accent-(--primary-fill)"
          />
          I can show a document about it
        </label>
        <OutsideButton type="submit" variant="secondary" busy={isBusy} disabled={!chosen.length}>
          Ask for this
        </OutsideButton>
      </form>
    </details>
  )
}
