/*
 * Lists the scorecards on a candidate and lets the reader write, change or delete their own.
 * ReviewerScorecards looks for the reader's card among the rows and hands it to ScorecardDialog,
 * which fills its form from it and passes it back on saving along with the new values.
 * FeedbackEntryCard draws a single card. The same criteria drive the form and the display: scores
 * are an object keyed by criterion, where 0 stands for not rated.
 */
import { PenLine, Star, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { usePeople } from '#core/talk/usePeople.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import {
  feedbackCriteria,
  type Recommendation,
  recommendations,
} from '#lib/assessments/vocabulary.ts'
import { optionsOf } from '#lib/optionsOf.ts'
import { readNumber, readObject } from '#lib/read.ts'
import { RecommendationChip } from '../parts/chips.tsx'
import { useExamora } from '../parts/useExamora.ts'
import { type ReviewerScorecard, scorecards } from '../records/candidates.ts'

/**
 * Pairs of key and label. The form and the cards both walk this list, so they show the criteria in
 * the same order.
 */
const criteria = Object.entries(feedbackCriteria)

/** How colleagues judge a candidate. Each judges alone first: the others open with one's own. */
export function ReviewerScorecards({ candidateId }: { candidateId: string }) {
  const { userId } = useExamora()
  // The rows are drawn as useList gives them; this component does not itself hold back colleagues'
  // cards until the reader has judged.
  const { query, rows } = scorecards.useList(candidateId)
  // Two conditions: the card is the reader's, and it belongs to no single assessment. A reader
  // whose one card has an assessment_id still sees it listed as "You", yet the button says "Write
  // yours" and the dialog opens blank.
  const own = rows.find(
    ({ reviewer_id, assessment_id }) => reviewer_id === userId && assessment_id === null,
  )
  // The dialog is mounted only while this is true, so each opening fills the form afresh from the
  // card held at that time.
  const [isWriting, setWriting] = useState(false)
  return (
    <>
      <QueryView
        query={query}
        empty={
          <EmptyHint
            icon={Star}
            title="Not judged by you yet"
            hint="Once you have saved your scorecard, you see those of your colleagues."
          />
        }
      >
        {(cards) => (
          <ul className="flex flex-col gap-2">
            {cards.map((card) => (
              <li key={card.id}>
                <FeedbackEntryCard entry={card} isOwn={card.reviewer_id === userId} />
              </li>
            ))}
          </ul>
        )}
      </QueryView>
      <Button variant="outline" className="self-start" onClick={() => setWriting(true)}>
        <PenLine aria-hidden /> {own ? 'Change yours' : 'Write yours'}
      </Button>
      {isWriting && (
        <ScorecardDialog candidateId={candidateId} own={own} onClose={() => setWriting(false)} />
      )}
    </>
  )
}

/**
 * The caller decides isOwn. It replaces the author's name with "You" and brings the delete button.
 */
export function FeedbackEntryCard({ entry, isOwn }: { entry: ReviewerScorecard; isOwn: boolean }) {
  const { date } = useNotation()
  // usePeople takes a list of ids and returns a lookup function, which is called at once here for
  // the one reviewer.
  const author = usePeople([entry.reviewer_id])(entry.reviewer_id)
  // The stored scores are read through readObject and readNumber rather than trusted to have a
  // number for each criterion.
  const scores = readObject(entry.scores)
  return (
    <Card className="flex flex-col gap-2">
      <header className="flex items-center gap-2">
        <span className="truncate font-medium">{isOwn ? 'You' : author.name}</span>
        <span className="text-muted-foreground text-xs">{date(entry.created_at)}</span>
        <span className="ml-auto">
          {entry.recommendation && <RecommendationChip value={entry.recommendation} />}
        </span>
        {isOwn && (
          <IconButton
            size="icon-sm"
            icon={Trash2}
            label="Delete your scorecard"
            onClick={async () => {
              // The question names the side effect of deleting, which reaches beyond the card
              // itself. Unless it is confirmed, nothing is removed.
              const isSure = await confirm({
                title: 'Delete your scorecard?',
                description: 'Until you write another, those of your colleagues are closed to you.',
                confirmLabel: 'Delete',
                destructive: true,
              })
              if (isSure) await scorecards.remove(entry.id)
            }}
          />
        )}
      </header>
      <dl className="flex flex-wrap gap-x-4 gap-y-1 text-xs">
        {criteria.map(([key, label]) => {
          // A criterion at 0 is left out altogether instead of showing five empty stars. At 3,
          // stars 1 to 3 are filled and 4 and 5 are pale. This number hides the list of the same
          // name that the dialog uses for its options.
          const stars = readNumber(scores[key], 0)
          return (
            stars > 0 && (
              <div key={key} className="flex items-center gap-1.5">
                <dt className="text-muted-foreground">{label}:</dt>
                <dd role="img" aria-label={`${stars} of 5`} className="flex">
                  {[1, 2, 3, 4, 5].map((star) => (
                    <Star
                      key={star}
                      aria-hidden
                      className={
                        star <= stars
                          ? 'size-3 fill-warning text-warning'
                          : 'size-3 text-muted-foreground/40'
                      }
                    />
                  ))}
                </dd>
              </div>
            )
          )
        })}
      </dl>
      {entry.strengths && <p className="whitespace-pre-wrap">+ {entry.strengths}</p>}
      {entry.concerns && <p className="whitespace-pre-wrap">– {entry.concerns}</p>}
      {entry.notes && (
        <p className="whitespace-pre-wrap text-muted-foreground italic">{entry.notes}</p>
      )}
    </Card>
  )
}

interface ScorecardDialogProps {
  candidateId: string
  /**
   * The card to be changed, or undefined when the reader has none yet and the form starts blank.
   */
  own: ReviewerScorecard | undefined
  onClose: () => void
}

/**
 * The values are strings because the control is given its value as one, and the dialog converts
 * both ways with String and Number. The dash is a real choice: it sets a criterion back to 0,
 * which the cards treat as not rated.
 */
const stars = ['0', '1', '2', '3', '4', '5'].map((value) => ({
  value,
  label: value === '0' ? '–' : value,
}))

export function ScorecardDialog({ candidateId, own, onClose }: ScorecardDialogProps) {
  const { workspaceId } = useExamora()
  // Also runs without a card, so it has to give an object that can be indexed when own is
  // undefined.
  const held = readObject(own?.scores)
  // The initialiser runs on mounting alone, so a card that is refreshed meanwhile does not undo
  // the reader's clicks. Each criterion gets a number: with criteria a and b and a stored { a: 4
  // }, the form starts at { a: 4, b: 0 }. Stored keys that are no longer criteria are dropped, and
  // saving sends the scores without them.
  const [scores, setScores] = useState(() =>
    Object.fromEntries(criteria.map(([key]) => [key, readNumber(held[key], 0)])),
  )
  // Null means nothing chosen yet. The field is marked as required, so the form asks for a choice
  // even though the state allows for none.
  const [recommendation, setRecommendation] = useState(
    (own?.recommendation ?? null) as Recommendation | null,
  )
  // Missing texts become empty strings, which keeps the text areas controlled from the start. A
  // text left blank is therefore sent as an empty string, and the card leaves it out like a
  // missing one.
  const [texts, setTexts] = useState({
    strengths: own?.strengths ?? '',
    concerns: own?.concerns ?? '',
    notes: own?.notes ?? '',
  })
  return (
    <FormDialog
      title="Your scorecard"
      submitLabel="Save"
      className="grid-cols-1"
      onClose={onClose}
      onSubmit={async () => {
        // own goes first, so that save knows which card is being changed; undefined means there is
        // none yet. The whole form is sent, not just the changed fields: every criterion, the
        // recommendation and the three texts.
        await scorecards.save(own, {
          workspace_id: workspaceId,
          candidate_id: candidateId,
          scores,
          recommendation,
          ...texts,
        })
      }}
    >
      {criteria.map(([key, label]) => (
        <Field key={key} layout="row" label={label}>
          <SegmentedControl
            label={label}
            options={stars}
            value={String(scores[key] ?? 0)}
            onValueChange={(value) => setScores({ ...scores, [key]: Number(value) })}
          />
        </Field>
      ))}
      <Field label="Recommendation">
        <Select
          required
          placeholder="What would you do?"
          value={recommendation}
          onValueChange={setRecommendation}
          options={optionsOf(recommendations)}
        />
      </Field>
      {(['strengths', 'concerns', 'notes'] as const).map((key) => (
        <Field
          key={key}
          optional
          label={{ strengths: 'Strengths', concerns: 'Concerns', notes: 'Notes' }[key]}
        >
          <Textarea
            rows={2}
            maxLength={10_000}
            value={texts[key]}
            onChange={({ target }) => setTexts({ ...texts, [key]: target.value })}
          />
        </Field>
      ))}
    </FormDialog>
  )
}
