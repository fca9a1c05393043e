/*
 * Shows the pitch deck as an editable guide and, below it, the practice runs that were stored. The
 * guide feeds three places: the total time on the practice button, the dialog that walks through
 * the slides, and the lookup that gives each past result its slide. A finished practice is written
 * to the runs register by PracticeDialog, and this page reads it back from there. Scores and
 * durations are computed from the stored results through the helpers in slides.ts.
 */
import { Clock, Play } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { mean, sum } from '#lib/number.ts'
import { NoteBox, Points } from '../../parts/NoteBox.tsx'
import { OpenEntries } from '../../parts/OpenEntries.tsx'
import { OpenRows } from '../../parts/OpenRows.tsx'
import { RowHead } from '../../parts/RowHead.tsx'
import { useBeginWith } from '../../parts/useBeginWith.ts'
import { useEntryEditor } from '../../parts/useEntryEditor.tsx'
import { useFundraiseState } from '../../records/fundraise.ts'
import { PitchPracticeResultCard } from './PitchPracticeResultCard.tsx'
import { PracticeDialog } from './PracticeDialog.tsx'
import { durationText, runs, slideScore, slides } from './slides.ts'
import { usualSlides } from './usualSlides.ts'

/** The pitch slide by slide, and how each practice went. */
export default function PitchPractice() {
  // Controls only the practice button here: without it the guide and the past runs can still be
  // read.
  const { canEdit } = useFundraiseState()
  const { day } = useNotation()
  // The same slides that OpenEntries lists, needed here as plain rows. The button sums their
  // target durations, so eight slides of 60 seconds make 480 and read 8:00.
  const { rows: guide } = useEntryEditor(slides)
  // Runs are shown through OpenRows and not OpenEntries, so the row menu has to be passed along by
  // hand as menuOf.
  const { rows: past, menuOf } = useEntryEditor(runs)
  // The dialog is mounted only while this is true, so each practice starts with fresh state at the
  // first slide. It also needs at least one slide, as it has nothing to time otherwise.
  const [isPractising, setIsPractising] = useState(false)
  // The runs are copied before reverse, which works in place and would otherwise reorder the
  // shared list. The figure at the end of a run is the rounded mean of its slide scores: 80 and 67
  // give 73.5, shown as 74. Results refer to slides by id, so the time and ratings of a deleted
  // slide still show while find returns undefined for the slide itself.
  return (
    <>
      <OpenEntries
        register={slides}
        offer={useBeginWith(slides, usualSlides, 'Begin with eight slides')}
        tools={
          canEdit && (
            <Button variant="outline" onClick={() => setIsPractising(true)}>
              <Play aria-hidden />
              Practise, {durationText(sum(guide.map(({ targetDuration }) => targetDuration)))}
            </Button>
          )
        }
        head={({ section, title, targetDuration }) => (
          <RowHead lead={<Badge tone="success">{section}</Badge>} title={title}>
            <span className="flex items-center gap-1 font-normal text-muted-foreground text-xs tabular-nums">
              <Clock aria-hidden className="size-3.5" />
              {durationText(targetDuration)}
            </span>
          </RowHead>
        )}
        body={({ keyMessage, talkingPoints, commonPitfalls, audienceReaction }) => (
          <div className="flex flex-col gap-3">
            {keyMessage && (
              <NoteBox title="Key Message">
                <span className="text-success">“{keyMessage}”</span>
              </NoteBox>
            )}
            <div className="grid grid-cols-1 gap-3 @2xl/view:grid-cols-2">
              <NoteBox title="Talking Points" hue="emerald">
                <Points items={talkingPoints} />
              </NoteBox>
              <NoteBox title="Pitfalls to Avoid" hue="rose">
                <Points items={commonPitfalls} />
              </NoteBox>
            </div>
            {audienceReaction && (
              <NoteBox title="Audience Reaction" hue="blue">
                {audienceReaction}
              </NoteBox>
            )}
          </div>
        )}
      />
      {past.length > 0 && (
        <Section title="How it went">
          <OpenRows
            groups={[{ key: '', rows: [...past].reverse() }]}
            menu={menuOf}
            head={({ date, results }) => (
              <span className="flex items-center gap-3">
                <span className="min-w-0 flex-1">{day(date)}</span>
                <span className="font-normal text-muted-foreground text-xs tabular-nums">
                  {durationText(sum(results.map(({ timeSpent }) => timeSpent)))}
                </span>
                <span className="w-8 text-right tabular-nums">
                  {Math.round(mean(results.map(slideScore)))}
                </span>
              </span>
            )}
            body={({ results }) => (
              <ul className="flex flex-col gap-2">
                {results.map((result) => (
                  <PitchPracticeResultCard
                    key={result.slideId}
                    result={result}
                    slide={guide.find(({ id }) => id === result.slideId)}
                  />
                ))}
              </ul>
            )}
          />
        </Section>
      )}
      {isPractising && guide.length > 0 && (
        <PracticeDialog guide={guide} onClose={() => setIsPractising(false)} />
      )}
    </>
  )
}
