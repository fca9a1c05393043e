import { ArrowLeft, Download } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { callOutside } from '#core/outside/callOutside.ts'
import { OutsideButton } from '#core/outside/OutsideButton.tsx'
import { takeLostFocus } from '#core/outside/takeLostFocus.ts'
import type { VisitSession } from '#core/outside/useVisitSession.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { writeDay } from '#core/ui/dayText.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { localToday } from '#lib/day.ts'
import { readLocaleSettings } from '#lib/ledger/localeSettings.ts'
import { writeFigure, writeMoney, writePrice } from '#lib/notation.ts'
import { type PortalAnswer, type PortalPaper, paperNames, standingOf } from './portalAnswer.ts'
import { savePaperPdf } from './takeAway.ts'
import { usePapers } from './usePapers.ts'

interface PaperViewProps {
  answer: PortalAnswer
  session: VisitSession
  /** "invoice:<id>" */
  paper: string
  onChanged: () => Promise<unknown>
}

/** One paper to read and to take along; an estimate is answered here too. */
export function PaperView({ answer, session, paper, onChanged }: PaperViewProps) {
  const [kind = '', id = ''] = paper.split(':')
  const query = new URLSearchParams({ kind, id }).toString()
  const { data, error, reload } = usePapers<PortalPaper>(session, query)
  const [failure, setFailure] = useState<string>()
  const [isSaving, save] = useBusy()
  const [isAnswering, reply] = useBusy()
  const back = (
    <Link
      to={`?list=${kind}`}
      className="flex h-11 w-fit items-center gap-2 rounded-xl pr-3 text-base text-muted-foreground"
    >
      <ArrowLeft aria-hidden className="size-5" />
      All papers
    </Link>
  )
  if (!data) {
    return (
      <>
        {back}
        {error ? (
          <Notice tone="destructive" className="text-base">
            {error}
          </Notice>
        ) : (
          <Skeleton className="h-80 w-full rounded-2xl" />
        )}
      </>
    )
  }

  const own = readLocaleSettings(answer.company.locale)
  const money = (amount: number) => writeMoney(amount, data.currency, own)
  const today = localToday()
  const { label, tone } = standingOf(data, today)
  const waits = data.kind === 'estimate' && data.status === 'sent' && (data.due ?? today) >= today
  const isOwed = data.kind === 'invoice' || data.kind === 'bill'
  const dueLabel = isOwed ? 'Due' : data.kind === 'estimate' ? 'Valid until' : 'Expected'
  const attempt = (work: () => Promise<unknown>) => async () => {
    setFailure(undefined)
    await work().catch((cause: Error) => setFailure(cause.message))
  }
  const answerWith = (given: 'accepted' | 'declined') =>
    reply(
      attempt(async () => {
        await callOutside('fiscora-portal', {
          body: { estimate: data.id, answer: given },
          session: session.sessionToken,
        })
        await Promise.all([reload(), onChanged()])
      }),
    )

  return (
    <>
      {back}
      <article className="rounded-2xl border bg-card p-5">
        <div className="flex flex-wrap items-center gap-x-3 gap-y-1">
          <h1 ref={takeLostFocus} tabIndex={-1} className="font-semibold text-xl outline-none">
            {paperNames[data.kind].one} {data.number}
          </h1>
          <Badge tone={tone}>{label}</Badge>
        </div>
        <p className="mt-1 text-base text-muted-foreground">
          {writeDay(data.date)}
          {data.due && ` · ${dueLabel} ${writeDay(data.due)}`}
        </p>
        <ul className="mt-4 divide-y border-y">
          {data.lines.map((line, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the lines of a paper keep their places.
            <li key={index} className="flex gap-4 py-3 text-base">
              <span className="min-w-0 flex-1">
                <span className="block whitespace-pre-line">{line.description}</span>
                {line.quantity !== 1 && (
                  <span className="text-muted-foreground tabular-nums">
                    {writeFigure(line.quantity, own)} ×{' '}
                    {writePrice(line.unit_price, data.currency, own)}
                  </span>
                )}
              </span>
              <span className="tabular-nums">{money(line.amount)}</span>
            </li>
          ))}
        </ul>
        <dl className="mt-3 grid grid-cols-[1fr_auto] gap-y-1.5 text-base [&_dd]:text-right [&_dd]:tabular-nums">
          {data.tax_total !== 0 && (
            <>
              <dt className="text-muted-foreground">Subtotal</dt>
              <dd>{money(data.subtotal)}</dd>
              <dt className="text-muted-foreground">Tax</dt>
              <dd>{money(data.tax_total)}</dd>
            </>
          )}
          <dt className="font-semibold">Total</dt>
          <dd className="font-semibold">{money(data.total)}</dd>
          {isOwed && data.open !== data.total && (
            <>
              <dt>Still to pay</dt>
              <dd>{money(data.open)}</dd>
            </>
          )}
        </dl>
        {[data.notes, data.terms].map(
          (text) =>
            text && (
              <p key={text} className="mt-4 whitespace-pre-line text-muted-foreground">
                {text}
              </p>
            ),
        )}
      </article>
      {failure && (
        <Notice tone="destructive" className="text-base">
          {failure}
        </Notice>
      )}
      {waits && (
        <div className="grid grid-cols-2 gap-3">
          <OutsideButton busy={isAnswering} onClick={() => answerWith('accepted')}>
            Accept
          </OutsideButton>
          <OutsideButton
            variant="secondary"
            disabled={isAnswering}
            onClick={() => answerWith('declined')}
          >
            Decline
          </OutsideButton>
        </div>
      )}
      <OutsideButton
        variant={waits ? 'plain' : 'primary'}
        busy={isSaving}
        onClick={() => save(attempt(() => savePaperPdf(session.sessionToken!, data)))}
      >
        <Download aria-hidden className="size-5" />
        Download PDF
      </OutsideButton>
    </>
  )
}
