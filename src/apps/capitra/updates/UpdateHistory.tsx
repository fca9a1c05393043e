/*
 * Shows the totals of all updates and below them a card for each, which opens to its text and its
 * readers. UpdateHistory fetches letters and updates together, gives each card the letters that
 * belong to it, and holds which card is open. SentUpdate keeps no state; it draws what it gets and
 * reports the click on its header. Without updates an invitation to write the first stands in
 * place of the cards.
 */
import { Megaphone } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { counted, useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import {
  type InvestorUpdate,
  type Letter,
  letterStates,
  mailFigures,
  useRoundMail,
} from '../letters/letters.ts'
import { InvestorRow } from '../parts/InvestorRow.tsx'
import { useFundraiseState } from '../records/fundraise.ts'
import { UpdateFigures } from './UpdateFigures.tsx'

/** The updates that were sent, the newest first, and who read them. */
export default function UpdateHistory() {
  // The cards keep the order in which the hook gives the updates; nothing is sorted here.
  const { letters, updates, query } = useRoundMail()
  const { canEdit } = useFundraiseState()
  const { open } = useFrame()
  // One id for the whole list, so at most one card is open. With A open, a click on B closes A and
  // opens B, and a second click on B sets undefined and closes it.
  const [openId, setOpenId] = useState<string>()
  // The query only decides when the content appears; the function inside takes no data from it and
  // uses the letters and updates read above. Whoever may not edit gets no label for the action of
  // the empty state.
  return (
    <QueryView query={query} failure="The updates could not be loaded.">
      {() => (
        <>
          <UpdateFigures />
          {updates.length === 0 ? (
            <EmptyState
              icon={Megaphone}
              title="No updates yet"
              description="A short letter each month keeps investors close, and you see here who reads it."
              actionLabel={canEdit ? 'Write the first' : undefined}
              onAction={() => open('updates/compose')}
            />
          ) : (
            updates.map((update) => (
              <SentUpdate
                key={update.id}
                update={update}
                letters={letters.filter(({ update_id }) => update_id === update.id)}
                isOpen={update.id === openId}
                onToggle={() => setOpenId(update.id === openId ? undefined : update.id)}
              />
            ))
          )}
        </>
      )}
    </QueryView>
  )
}

interface SentUpdateProps {
  update: InvestorUpdate
  /**
   * Has to hold the letters of this update alone, as the figures and the list of readers are made
   * from it without another check.
   */
  letters: readonly Letter[]
  isOpen: boolean
  onToggle: () => void
}

/**
 * The button of the header spreads an invisible area over the top of the card, so a click beside
 * the subject toggles it too. The card is positioned relative for that; otherwise the area would
 * be laid out against some outer element.
 */
function SentUpdate({ update, letters, isOpen, onToggle }: SentUpdateProps) {
  const { investorOf } = useFundraiseState()
  // The notation under another name: write.date formats a day, and nothing is saved here.
  const write = useNotation()
  // The line in the header leaves out what has nothing to say. An openRate of 50 and a replyCount
  // of 0 give the readers, 50% opened and the day. An openRate of 0 is still shown, since only
  // undefined is left out.
  const { recipientCount, openRate, replyCount } = mailFigures(letters)
  return (
    <Card className="relative flex flex-col gap-3">
      <header className="flex flex-wrap items-center gap-x-4 gap-y-1">
        <button
          type="button"
          aria-expanded={isOpen}
          className="min-w-0 flex-1 truncate text-left font-medium after:absolute after:inset-x-0 after:top-0 after:h-14"
          onClick={onToggle}
        >
          {update.subject}
        </button>
        <span className="text-muted-foreground text-xs tabular-nums">
          {[
            counted(recipientCount, 'reader'),
            openRate !== undefined && `${openRate}% opened`,
            replyCount > 0 && `${replyCount} answered`,
            write.date(update.created_at),
          ]
            .filter(Boolean)
            .join(' · ')}
        </span>
      </header>
      {isOpen && (
        <div className="grid grid-cols-1 gap-5 border-t pt-3 @2xl/view:grid-cols-2">
          <p className="wrap-anywhere whitespace-pre-wrap">{update.body}</p>
          <ul className="flex flex-col">
            {letters.map((letter) => {
              const investor = investorOf(letter.investor_id)
              // A letter whose investor cannot be found gets no row, though it still went into the
              // figures of the header.
              if (!investor) return null
              // A status without an entry has no state; the badge then shows the status itself,
              // without a tone.
              const state = letterStates[letter.status]
              // The furthest step wins: a reply comes before an opening, and an opening before the
              // state of delivery. A letter with 3 opens and 1 reply is shown as answered.
              return (
                <InvestorRow key={letter.id} investor={investor}>
                  {letter.replies ? (
                    <Badge tone="success">Answered</Badge>
                  ) : letter.opens ? (
                    <Badge tone="primary">Opened</Badge>
                  ) : (
                    <Badge tone={state?.tone}>{state?.label ?? letter.status}</Badge>
                  )}
                </InvestorRow>
              )
            })}
          </ul>
        </div>
      )}
    </Card>
  )
}
