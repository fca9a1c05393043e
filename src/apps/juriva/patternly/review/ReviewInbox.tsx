/*
 * Lists the reviews that wait for the signed-in person, each as a card with the template's title,
 * its version, who asked and when. A card can open the template at its review tab, and holds the
 * decision form itself, so a verdict needs no other page. The cards are keyed by review id, which
 * keeps each form's note and revision with its own review when the list is read again.
 */
import { useQuery } from '@tanstack/react-query'
import { ClipboardCheck } from 'lucide-react'
import { usePeople } from '#core/talk/usePeople.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import type { LibraryTabProps } from '../parts/libraryTabs.ts'
import { usePatternly } from '../parts/usePatternly.ts'
import { waitingReviews } from '../records/reviews.ts'
import { ReviewDecision } from './ReviewDecision.tsx'

/** Templates that wait for the reader's word. */
export default function ReviewInbox({ onOpen }: LibraryTabProps) {
  const { workspaceId, userId } = usePatternly()
  const { shortMoment } = useNotation()
  // Rows bring two numbers: the card shows template_version, while the decision is given the
  // revision of the template. They aren't interchangeable.
  const query = useQuery(waitingReviews(workspaceId, userId))
  // Hooks run on each render, so this gets an empty list until the reviews have arrived. flatMap
  // drops the reviews without a requester: ids a, null, b become a, b. The card must therefore
  // check requested_by before it calls nameOf, and writes "Somebody who left" for null.
  const nameOf = usePeople(query.data?.flatMap(({ requested_by }) => requested_by ?? []) ?? [])
  return (
    <QueryView
      query={query}
      failure="The reviews could not be loaded."
      empty={
        <EmptyState
          icon={ClipboardCheck}
          title="Nothing waits for you"
          description="Colleagues who ask you to review a template find you here."
        />
      }
    >
      {(reviews) => (
        <ul className="flex max-w-3xl flex-col gap-3">
          {reviews.map(
            ({ id, template, template_version, request_note, requested_by, created_at }) => (
              <li key={id}>
                <Card className="flex flex-col gap-3">
                  <div className="flex flex-wrap items-center gap-2">
                    <div className="min-w-0 flex-1">
                      <h3 dir="auto" className="truncate font-medium">
                        {template.title}
                      </h3>
                      <p className="text-muted-foreground text-xs">
                        v{template_version} ·{' '}
                        {requested_by ? nameOf(requested_by).name : 'Somebody who left'} ·{' '}
                        {shortMoment(created_at)}
                      </p>
                    </div>
                    <Button
                      size="sm"
                      variant="outline"
                      onClick={() => onOpen(template.id, 'review')}
                    >
                      Read it
                    </Button>
                  </div>
                  {request_note && <p className="whitespace-pre-line">{request_note}</p>}
                  <ReviewDecision id={id} revision={template.revision} />
                </Card>
              </li>
            ),
          )}
        </ul>
      )}
    </QueryView>
  )
}
