/*
 * Shows the submissions that wait for a decision and lets a curator read, approve or reject each
 * one. Every request becomes a card that reads its title, publisher and summary from the listing
 * stored with the request, not from the template. The full text is fetched when somebody opens it.
 * A card whose request comes from the curator's own workspace shows an explanation in place of the
 * decision controls.
 */
import { useQuery } from '@tanstack/react-query'
import { Check, CircleCheck, Eye, X } from 'lucide-react'
import { useState } from 'react'
import type { Row } from '#core/data/client.ts'
import { RichText } from '#core/richText/RichText.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { readObject, readText } from '#lib/read.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { withoutEmptyHeadings } from '#lib/templates/fillTemplate.ts'
import { templateViews } from '../composer/templateKit.tsx'
import { Price } from '../market/Price.tsx'
import { usePatternly } from '../parts/usePatternly.ts'
import { decideRequest, pendingRequests, submittedText } from './records.ts'

type PublishRequest = Row<'patternly_publish_requests'>

/** What waits to be let into the marketplace. */
export function PublishQueue() {
  // The query delivers at most 200 requests, the oldest first. A decision names their table as
  // changed, so a decided one can leave the list.
  const query = useQuery(pendingRequests)
  return (
    <QueryView
      query={query}
      failure="The queue could not be loaded."
      empty={<EmptyState icon={CircleCheck} title="Inbox zero — no pending submissions." />}
    >
      {(requests) => (
        <ul className="flex max-w-3xl flex-col gap-3">
          {requests.map((request) => (
            <li key={request.id}>
              <Submission request={request} />
            </li>
          ))}
        </ul>
      )}
    </QueryView>
  )
}

/**
 * One request with its own notes, dialog and busy state, so that typing or deciding on one card
 * leaves the others alone. The comparison of workspace ids merely chooses what is displayed here.
 */
function Submission({ request }: { request: PublishRequest }) {
  const { workspaceId } = usePatternly()
  const { moment } = useNotation()
  // Sent with either decision, also when empty. Nothing clears them after a failed attempt, so the
  // curator can try again without retyping.
  const [notes, setNotes] = useState('')
  // The dialog is mounted while this is true, so its text is not asked for until Inspect is
  // pressed.
  const [isRead, setRead] = useState(false)
  // One flag for both buttons: while a decision is on its way, Reject is disabled and Approve
  // shows that it is busy.
  const [busy, run] = useBusy()
  // The listing is a JSON column without a known shape, so it is read as an object and each text
  // falls back to an empty string. An empty summary then leaves out its paragraph.
  const shown = readObject(request.listing)
  // The wording for a failure is already given to write inside decideRequest. The empty catch
  // keeps a rejection from travelling on through run, as the click handlers do not wait for it.
  const decide = (decision: 'approved' | 'rejected') =>
    run(() => decideRequest(request.id, decision, notes).catch(() => {}))
  return (
    <Card className="flex flex-col gap-3">
      <div className="flex flex-wrap items-start gap-2">
        <div className="min-w-0 flex-1">
          <h2 dir="auto" className="font-medium">
            {readText(shown.title, '')}
          </h2>
          <p className="text-muted-foreground text-xs">
            {readText(shown.publisher, '')} · {moment(request.created_at)} ·{' '}
            <Price minor={request.proposed_price_minor} currency={request.currency} />
          </p>
        </div>
        <Button size="sm" variant="outline" onClick={() => setRead(true)}>
          <Eye aria-hidden /> Inspect
        </Button>
      </div>
      {readText(shown.summary, '') && <p>{readText(shown.summary, '')}</p>}
      {request.submission_notes && (
        <p className="line-clamp-3 whitespace-pre-line text-muted-foreground">
          {request.submission_notes}
        </p>
      )}
      {request.workspace_id === workspaceId ? (
        <p className="text-muted-foreground">
          This is your own workspace’s. A curator from another one decides about it; until then only
          your workspace can use it.
        </p>
      ) : (
        <>
          <Field label="Reviewer notes">
            <Textarea
              dir="auto"
              rows={2}
              maxLength={5000}
              value={notes}
              placeholder="Reviewer notes (visible to submitter)…"
              onChange={({ target }) => setNotes(target.value)}
            />
          </Field>
          <div className="flex gap-2">
            <Button size="sm" variant="outline" disabled={busy} onClick={() => decide('rejected')}>
              <X aria-hidden /> Reject
            </Button>
            <Button size="sm" busy={busy} onClick={() => decide('approved')}>
              <Check aria-hidden /> Approve
            </Button>
          </div>
        </>
      )}
      {isRead && <SubmittedText request={request} onClose={() => setRead(false)} />}
    </Card>
  )
}

/**
 * Shows the text in a dialog with the same views for its nodes that the composer's kit provides.
 * The answer is untyped JSON, so it is read as an object twice, once for itself and once for its
 * body, before it is treated as a rich document; headings without content are dropped for display.
 */
function SubmittedText({ request, onClose }: { request: PublishRequest; onClose: () => void }) {
  // The request decides which text is read; the template id merely becomes part of the cache key.
  const query = useQuery(submittedText(request.template_id, request.id))
  return (
    <Dialog open onOpenChange={onClose} title="As it was submitted" size="lg" isLive>
      <DialogBody className="pb-5">
        <QueryView query={query} failure="The text could not be loaded.">
          {(found) => (
            <RichText
              content={withoutEmptyHeadings(
                readObject(readObject(found).body) as unknown as RichDocument,
              )}
              views={templateViews}
            />
          )}
        </QueryView>
      </DialogBody>
    </Dialog>
  )
}
