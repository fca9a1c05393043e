/*
 * Shows the review rows of one template and, depending on them, lets the user ask for a review,
 * decide on one or take a request back. The rows come from one query, and the open ones among them
 * choose what is rendered above the list. Asking saves unsaved words first, then sends the chosen
 * people and the note, then clears both inputs. The same exclusion list decides whether anybody
 * can be asked and whom the people input leaves out, so the two agree.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useLiveRows } from '#core/data/liveRows.ts'
import { PeopleInput } from '#core/talk/PeopleInput.tsx'
import { useColleagues } from '#core/talk/useColleagues.ts'
import { usePeople } from '#core/talk/usePeople.ts'
import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FieldGroup } from '#core/ui/FieldGroup.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { usePatternly } from '../../parts/usePatternly.ts'
import { requestReview, reviewsOf, withdrawReview } from '../../records/reviews.ts'
import { ReviewDecision } from '../../review/ReviewDecision.tsx'
import type { PanelProps } from '../ComposerPanel.tsx'

/**
 * Wording and colour for each status of a review row. A status without an entry here still
 * renders: the badge then shows the raw status and gets no tone.
 */
const states: Record<string, { label: string; tone: Tone }> = {
  pending: { label: 'Asked', tone: 'warning' },
  waiting: { label: 'Asked next', tone: 'neutral' },
  approved: { label: 'Approved', tone: 'success' },
  rejected: { label: 'Rejected', tone: 'destructive' },
  changes_requested: { label: 'Asks for changes', tone: 'warning' },
  withdrawn: { label: 'Taken back', tone: 'neutral' },
  lapsed: { label: 'No longer needed', tone: 'neutral' },
}

/** Who reviewed which version, and the way to ask. */
export function ReviewPanel({ template, text }: PanelProps) {
  const { userId, isAdmin } = usePatternly()
  const { shortMoment } = useNotation()
  useLiveRows(['patternly_template_approvals'], 'template_id', template.id)
  const query = useQuery(reviewsOf(template.id))
  const [people, setPeople] = useState<string[]>([])
  const [note, setNote] = useState('')
  const [busy, run] = useBusy()
  // Nobody who wrote in the template can be picked, nor can the user who is asking. A missing user
  // id becomes null, which keeps undefined out of the list.
  const without = [userId ?? null, ...template.writers]
  // True as soon as one colleague is neither a guest nor excluded. With colleagues A (guest), B (a
  // writer) and C (neither), C alone makes it true; without C it is false.
  const canBeAsked = useColleagues().some(
    ({ role, userId: id }) => role !== 'guest' && !without.includes(id),
  )
  // Until the query has data this is an empty list, so the hook and the filters below can run on
  // every render, before QueryView shows anything.
  const rows = query.data ?? []
  // A row whose approver is null adds nothing to the lookup, because flatMap flattens the empty
  // array away. The list below names such a row without calling nameOf.
  const nameOf = usePeople(rows.flatMap(({ approver_id }) => approver_id ?? []))
  // Both the people asked now and those asked next count as open. While one such row is left, the
  // form for a new request stays hidden.
  const open = rows.filter(({ status }) => status === 'pending' || status === 'waiting')
  // Narrower than the open rows: a user whose row is still waiting gets no decision form until its
  // status becomes pending.
  const own = open.find(({ approver_id, status }) => approver_id === userId && status === 'pending')
  // One open row requested by the user is enough, as the withdrawal is made for the template and
  // not for a single row. Admins may do it whoever asked.
  const mayWithdraw = isAdmin || open.some(({ requested_by }) => requested_by === userId)
  const ask = () =>
    run(async () => {
      // They read what is saved.
      if (text.isDirty) await text.save()
      // The inputs are cleared only once the request has gone through. If saving or asking throws,
      // the lines after it don't run and the chosen people and the note are still there for
      // another try.
      await requestReview(template.id, people, note)
      setPeople([])
      setNote('')
    })
  // Without open rows there are two cases: the notice that nobody is left, if nobody can be asked
  // and the template isn't approved, or else the form. With open rows the form gives way to the
  // withdraw button, and users who may not withdraw see neither.
  return (
    <QueryView query={query} failure="The reviews could not be loaded.">
      {() => (
        <>
          {template.is_approved && (
            <Notice tone="success" title="Approved as it stands">
              Saving other words ends the approval.
            </Notice>
          )}
          {own && (
            <section className="flex flex-col gap-2 rounded-lg border border-primary/40 p-3">
              <h3 className="font-medium">Your review is asked for</h3>
              {own.request_note && <p className="whitespace-pre-line">{own.request_note}</p>}
              <ReviewDecision id={own.id} revision={template.revision} />
            </section>
          )}
          {open.length === 0 && !canBeAsked && !template.is_approved ? (
            <Notice title="Nobody is left to ask">
              Whoever wrote in a template can’t approve it. Invite a colleague, or use it as it is:
              a template needs no approval for that.
            </Notice>
          ) : open.length === 0 ? (
            <section className="flex flex-col gap-3">
              <FieldGroup
                label="Ask for a review"
                help="One of them is enough. Whoever wrote in it can’t approve it."
              >
                <PeopleInput
                  aria-label="Add a reviewer"
                  value={people}
                  onChange={setPeople}
                  without={without}
                />
              </FieldGroup>
              <Field label="Note" optional>
                <Textarea
                  dir="auto"
                  rows={2}
                  maxLength={5000}
                  value={note}
                  onChange={({ target }) => setNote(target.value)}
                />
              </Field>
              <Button
                size="sm"
                className="self-start"
                busy={busy}
                disabled={people.length === 0}
                onClick={ask}
              >
                Ask
              </Button>
            </section>
          ) : (
            mayWithdraw && (
              <Button
                size="sm"
                variant="outline"
                className="self-start"
                busy={busy}
                onClick={() => run(() => withdrawReview(template.id).catch(() => {}))}
              >
                Take the request back
              </Button>
            )
          )}
          <ol className="flex flex-col divide-y border-t">
            {rows.map(
              ({ id, approver_id, status, template_version, comments, decided_at, created_at }) => (
                <li key={id} className="py-2">
                  <p className="flex items-center gap-2">
                    <span className="min-w-0 flex-1 truncate">
                      {approver_id ? nameOf(approver_id).name : 'Somebody who left'}
                    </span>
                    <StatusBadge tone={states[status]?.tone}>
                      {states[status]?.label ?? status}
                    </StatusBadge>
                  </p>
                  <p className="text-muted-foreground text-xs">
                    v{template_version} · {shortMoment(decided_at ?? created_at)}
                  </p>
                  {comments && <p className="mt-1 whitespace-pre-line text-xs">{comments}</p>}
                </li>
              ),
            )}
          </ol>
        </>
      )}
    </QueryView>
  )
}
