/*
 * Runs a timed practice through the slides and stores it as one run at the end. Each slide has two
 * phases told apart by timeSpent: while it is undefined the clock runs, and once it is set the
 * time is frozen and the ratings are shown. The number of collected results is also the index of
 * the current slide, so appending a result is what moves the deck forward. Nothing is stored
 * before the last slide is rated, so stopping earlier drops the run.
 */
import { useEffect, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Dialog, DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { useFundraiseState } from '../../records/fundraise.ts'
import { durationText, type PitchSlide, runs, type SlidePracticeResult } from './slides.ts'

/**
 * The keys must match the rating fields of SlidePracticeResult, as goOn spreads them into the
 * result unchanged.
 */
const ratings = { clarity: 'Clarity', confidence: 'Confidence', dataUsage: 'Use of data' } as const
/**
 * The control works with strings, so ratings are turned into text for it and back into numbers on
 * change.
 */
const steps = ['1', '2', '3', '4', '5'].map((value) => ({ value, label: value }))

interface PracticeDialogProps {
  guide: readonly PitchSlide[]
  onClose: () => void
}

/** Goes through the deck with a clock. After each slide its speaker says how it went. */
export function PracticeDialog({ guide, onClose }: PracticeDialogProps) {
  const { scopeId, today } = useFundraiseState()
  const [results, setResults] = useState<SlidePracticeResult[]>([])
  // Date.now is passed as a function, so React calls it for the first render only.
  const [startedAt, setStartedAt] = useState(Date.now)
  const [now, setNow] = useState(Date.now)
  const [timeSpent, setTimeSpent] = useState<number>()
  const [rated, setRated] = useState({ clarity: 3, confidence: 3, dataUsage: 3, notes: '' })
  const slide = guide[results.length]
  // Ticks twice a second so that the shown second does not lag much; the time itself comes from
  // the difference of two timestamps, so a late tick adds no error. The cleanup stops the timer on
  // unmount.
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 500)
    return () => clearInterval(timer)
  }, [])
  // Covers an index past the end, for instance when the guide becomes shorter during a practice.
  if (!slide) return null
  // The frozen time wins over the clock. After a move to the next slide, now can still be older
  // than startedAt until the next tick, and the lower bound of 0 keeps that from showing as
  // negative.
  const seconds = timeSpent ?? Math.max(0, Math.round((now - startedAt) / 1000))

  // The first press freezes the seconds on screen, and the second one files the ratings. A blank
  // note is left out of the result altogether.
  const goOn = async () => {
    if (timeSpent === undefined) return setTimeSpent(seconds)
    const { notes, ...scores } = rated
    const all = [
      ...results,
      { slideId: slide.id, timeSpent, ...scores, ...(notes.trim() && { notes: notes.trim() }) },
    ]
    // The last result goes straight into the record and not through state, which would not be
    // updated yet in this call. The dialog closes only after the write has resolved.
    if (all.length === guide.length) {
      await runs.records.add({ [runs.records.scope]: scopeId, date: today, results: all } as never)
      return onClose()
    }
    // These four updates belong together: they select the next slide, return to the clock phase,
    // reset the ratings to the middle and restart the time.
    setResults(all)
    setTimeSpent(undefined)
    setRated({ clarity: 3, confidence: 3, dataUsage: 3, notes: '' })
    setStartedAt(Date.now())
  }

  return (
    <Dialog
      open
      onOpenChange={onClose}
      title={`${results.length + 1} of ${guide.length}: ${slide.title}`}
    >
      <DialogBody className="flex flex-col gap-4">
        <p
          role="timer"
          className={cn(
            'text-center font-semibold text-4xl tabular-nums',
            seconds > slide.targetDuration && 'text-destructive',
          )}
        >
          {durationText(seconds)}
          <span className="font-normal text-base text-muted-foreground">
            {' '}
            / {durationText(slide.targetDuration)}
          </span>
        </p>
        {timeSpent === undefined ? (
          slide.keyMessage && <p className="text-center text-success">“{slide.keyMessage}”</p>
        ) : (
          <>
            {Object.entries(ratings).map(([key, label]) => (
              <div key={key} className="flex items-center justify-between gap-4">
                {label}
                <SegmentedControl
                  label={label}
                  options={steps}
                  value={String(rated[key as keyof typeof ratings])}
                  onValueChange={(value) => setRated({ ...rated, [key]: Number(value) })}
                />
              </div>
            ))}
            <Field label="Note" optional>
              <Input value={rated.notes} onValueChange={(notes) => setRated({ ...rated, notes })} />
            </Field>
          </>
        )}
      </DialogBody>
      <DialogFooter>
        <Button variant="outline" onClick={onClose}>
          Stop
        </Button>
        <Button onClick={goOn}>
          {timeSpent === undefined
            ? 'Done with this slide'
            : results.length + 1 === guide.length
              ? 'Finish'
              : 'Next slide'}
        </Button>
      </DialogFooter>
    </Dialog>
  )
}
