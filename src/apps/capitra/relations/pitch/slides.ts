/*
 * Defines the slides of the pitch and the practice runs made with them, along with the score and
 * time format shared by the pitch views. A run holds one result per slide, tied to it by slideId,
 * and copies neither title nor target, so later edits to a slide show in old runs too. slideScore
 * scales the mean of three ratings by 20: 4, 4 and 5 give 86.67, rounded to 87.
 */
import { Presentation } from 'lucide-react'
import { defineRegister } from '#core/registers/register.ts'
import type { Day } from '#lib/day.ts'
import { linesField } from '../../parts/listFields.tsx'
import { companyEntries } from '../../records/entries.ts'

/** What to say on a slide, and for how long. Durations are in seconds. */
export interface PitchSlide {
  id: string
  section: string
  title: string
  /**
   * The time planned for the slide; a practice turns red only once it is exceeded, and going over
   * does not end the slide.
   */
  targetDuration: number
  keyMessage?: string
  talkingPoints?: string[]
  commonPitfalls?: string[]
  audienceReaction?: string
}

export const slides = defineRegister({
  id: 'slide',
  noun: 'slide',
  icon: Presentation,
  hint: 'Write down for each slide what matters, then practise with a clock.',
  records: companyEntries<PitchSlide>('slide'),
  fields: [
    { key: 'title', label: 'Slide', required: true },
    { key: 'section', label: 'Section', required: true },
    {
      key: 'targetDuration',
      label: 'Seconds for it',
      kind: 'number',
      required: true,
      initial: '60',
    },
    { key: 'keyMessage', label: 'The one thing to remember', isWide: true },
    linesField({ key: 'talkingPoints', label: 'Talking points' }),
    linesField({ key: 'commonPitfalls', label: 'Pitfalls' }),
    { key: 'audienceReaction', label: 'What they should think then', isWide: true },
  ],
})

/**
 * Stored inside a run and not as a record of its own. The slide may have been deleted since, so
 * readers have to cope with an id that finds nothing.
 */
export interface SlidePracticeResult {
  slideId: string
  /** In seconds. */
  timeSpent: number
  /** From 1 to 5. */
  clarity: number
  confidence: number
  dataUsage: number
  notes?: string
}

/** One time through the deck. */
export interface PracticeRun {
  id: string
  date: Day
  results: SlidePracticeResult[]
}

/**
 * Adding and changing are switched off because a run comes from a practice: PracticeDialog calls
 * records.add directly, with results that this form has no field for.
 */
export const runs = defineRegister({
  id: 'practice-run',
  noun: 'run',
  icon: Presentation,
  hint: 'How each run went stands here.',
  records: companyEntries<PracticeRun>('practice_run'),
  fields: [{ key: 'date', label: 'Day', kind: 'day' }],
  canAdd: false,
  canChange: false,
})

/** From 20 to 100. */
export const slideScore = ({
  clarity,
  confidence,
  dataUsage,
}: Pick<SlidePracticeResult, 'clarity' | 'confidence' | 'dataUsage'>): number =>
  Math.round(((clarity + confidence + dataUsage) / 3) * 20)

/** "1:05" */
export const durationText = (seconds: number): string =>
  `${Math.floor(seconds / 60)}:${String(Math.round(seconds % 60)).padStart(2, '0')}`
