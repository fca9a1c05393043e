/*
 * Defines the journal of a round: the row type, the form, and the looks of moods, energy levels
 * and tags. The three look tables serve twice, as the choices of the form through choicesOf and as
 * the lookup by which the journal page draws a stored key. Entries are kept through roundEntries.
 */
import {
  BatteryFull,
  BatteryLow,
  BatteryMedium,
  CloudRain,
  Flame,
  type LucideIcon,
  Meh,
  NotebookPen,
  Smile,
  Wind,
} from 'lucide-react'
import { defineRegister } from '#core/registers/register.ts'
import { type Day, localToday } from '#lib/day.ts'
import { severalField } from '../../parts/listFields.tsx'
import { choicesOf, looksOf } from '../../parts/looks.ts'
import { roundEntries } from '../../records/entries.ts'

/**
 * Rows store the key, such as 'great', so labels and emojis can change freely while keys can't.
 * 'good' is the form's preset and has to stay.
 */
export const JOURNAL_MOODS = looksOf<string, { emoji: string; icon: LucideIcon }>({
  great: { label: 'Great', emoji: '🔥', hue: 'emerald', icon: Flame },
  good: { label: 'Good', emoji: '😊', hue: 'blue', icon: Smile },
  neutral: { label: 'Neutral', emoji: '😐', hue: 'amber', icon: Meh },
  tough: { label: 'Tough', emoji: '😓', hue: 'orange', icon: CloudRain },
  rough: { label: 'Rough', emoji: '😤', hue: 'rose', icon: Wind },
})

/**
 * The preset is 'medium'. Typed by string, so that the text stored in an entry can be looked up
 * directly; the page checks for a missing result.
 */
export const JOURNAL_ENERGY = looksOf<string, { icon: LucideIcon }>({
  high: { label: 'High', hue: 'emerald', icon: BatteryFull },
  medium: { label: 'Medium', hue: 'amber', icon: BatteryMedium },
  low: { label: 'Low', hue: 'rose', icon: BatteryLow },
})

/**
 * An entry can carry several of these. Tagging it as milestone doesn't set isMilestone, and
 * setting the flag adds no tag.
 */
export const JOURNAL_TAGS = looksOf({
  meeting: { label: 'Meeting', hue: 'blue' },
  milestone: { label: 'Milestone', hue: 'emerald' },
  rejection: { label: 'Rejection', hue: 'rose' },
  term_sheet: { label: 'Term Sheet', hue: 'purple' },
  insight: { label: 'Insight', hue: 'amber' },
  decision: { label: 'Decision', hue: 'indigo' },
  win: { label: 'Win', hue: 'emerald' },
  setback: { label: 'Setback', hue: 'orange' },
  follow_up: { label: 'Follow-up', hue: 'slate' },
})

/**
 * Title, day, mood and energy are expected on each entry. The rest may be missing, and readers
 * have to check for that.
 */
export interface JournalEntry {
  id: string
  title: string
  date: Day
  /**
   * A key of JOURNAL_MOODS, though the type lets any text through.
   */
  mood: string
  energy: string
  content?: string
  tags?: string[]
  /**
   * Names as typed, not ids of investor records. The page prints them with an @ in front and looks
   * nothing up.
   */
  investorMentions?: string[]
  /**
   * Decides how the entry is marked on the timeline: a flag on green in place of a circle.
   */
  isMilestone?: boolean
}

/** Nobody but its writer reads it: the database sees to that. */
export const journal = defineRegister({
  id: 'journal',
  noun: 'entry',
  plural: 'entries',
  icon: NotebookPen,
  hint: 'Your diary of the raise. Nobody else can read it.',
  records: roundEntries<JournalEntry>('journal'),
  fields: [
    { key: 'title', label: 'Title', required: true, isWide: true },
    { key: 'content', label: 'What happened', kind: 'long' },
    { key: 'date', label: 'Day', kind: 'day', required: true, initial: localToday },
    {
      key: 'mood',
      label: 'How it felt',
      kind: 'choice',
      choices: choicesOf(JOURNAL_MOODS),
      initial: 'good',
    },
    {
      key: 'energy',
      label: 'Energy',
      kind: 'choice',
      choices: choicesOf(JOURNAL_ENERGY),
      initial: 'medium',
    },
    { key: 'investorMentions', label: 'Investors', kind: 'tags' },
    severalField(choicesOf(JOURNAL_TAGS), { key: 'tags', label: 'Tags' }),
    { key: 'isMilestone', label: 'A milestone of the raise', kind: 'flag' },
  ],
})
