/*
 * Lets people judge a translation and talk about its segment. A verdict goes through decide, which
 * sends it with the translated text and the comment begun here, and then clears that comment. The
 * review part needs a translation to judge, while the discussion below is there without one.
 * Without canEdit the current verdict can still be read, but not changed.
 */
import { RotateCcw } from 'lucide-react'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { Discussion } from '#core/talk/Discussion.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { readText } from '#lib/read.ts'
import { verdicts } from '../parts/verdicts.ts'
import { reviewSegment, segmentComments, type Verdict } from '../records/comments.ts'
import type { Segment } from '../records/segments.ts'

interface ReviewPanelProps {
  segment: Segment
  userId: string
  canEdit: boolean
  /**
   * Admins may delete what others wrote; everybody else just their own comments.
   */
  isAdmin: boolean
}

/** What people say about a translation, and whether it may go out. */
export function ReviewPanel({ segment, userId, canEdit, isAdmin }: ReviewPanelProps) {
  const list = segmentComments.useComments(segment.id)
  // Whoever looks at another segment on the way goes on here.
  const [comment, setComment] = useStoredValue<string | undefined>(
    `versalo-verdict/${userId}/${segment.id}`,
    (stored) => readText(stored, ''),
  )
  const [busy, run] = useBusy()
  // Undefined when the segment's status matches no verdict. Then there is neither a badge nor a
  // button to open the review again.
  const current = verdicts.find(({ value }) => value === segment.review_status)
  // Verdict buttons and "Open again" share this path, so a comment in the field goes along with
  // either. The buttons are disabled while busy is set.
  const decide = (verdict: Verdict | '') =>
    run(async () => {
      // The text is sent with the verdict, so the call says which wording was judged and not just
      // which segment.
      await reviewSegment(segment.id, segment.target_text, verdict, comment ?? '')
      // Comes after the await on purpose: if the review fails, this line is not reached and the
      // comment is still there for another try.
      setComment(undefined)
    })
  return (
    <>
      {segment.target_text && (
        <section className="flex flex-col gap-2">
          <h2 className="flex items-center gap-1.5 font-medium">
            Review {current && <Badge tone={current.tone}>{current.told}</Badge>}
          </h2>
          {canEdit && (
            <>
              <Textarea
                rows={1}
                dir="auto"
                aria-label="What you have to say about it"
                placeholder="What you have to say about it"
                value={comment ?? ''}
                onChange={({ target }) => setComment(target.value || undefined)}
                onKeyDown={(event) => {
                  // Elsewhere it confirms the translation, which is what somebody may be speaking against.
                  if (event.key === 'Enter' && (event.ctrlKey || event.altKey))
                    event.preventDefault()
                }}
              />
              <div className="flex flex-wrap gap-1.5">
                {verdicts.map(({ value, label, icon: Icon }) => (
                  <Button
                    key={value}
                    size="sm"
                    variant="outline"
                    disabled={busy}
                    onClick={() => decide(value)}
                  >
                    <Icon aria-hidden /> {label}
                  </Button>
                ))}
                {current && (
                  <Button size="sm" variant="ghost" disabled={busy} onClick={() => decide('')}>
                    <RotateCcw aria-hidden /> Open again
                  </Button>
                )}
              </div>
            </>
          )}
        </section>
      )}
      <Discussion
        list={list}
        hint="Ask or explain something about this segment."
        canWrite={canEdit}
        look={{ hasMentions: true }}
        hidesResolved={false}
        mayDelete={({ authorId }) => authorId === userId || isAdmin}
      />
    </>
  )
}
