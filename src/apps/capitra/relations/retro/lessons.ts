/*
 * Defines the register in which lessons of a round are written down, along with the looks for
 * their kind and impact. The same look tables supply the choices in the form and the headings and
 * badges in FundraiseRetrospective.
 */
import { Lightbulb, type LucideIcon, Sparkles, ThumbsDown, Trophy, Wrench } from 'lucide-react'
import { defineRegister } from '#core/registers/register.ts'
import { choicesOf, looksOf } from '../../parts/looks.ts'
import { roundEntries } from '../../records/entries.ts'

/**
 * A lesson stores the key, such as 'win', and not the label. Labels can be reworded freely, but
 * renaming a key cuts existing lessons off from their group.
 */
export const RETRO_CATEGORIES = looksOf<string, { icon: LucideIcon }>({
  win: { label: 'What Worked', hue: 'emerald', icon: Trophy },
  loss: { label: "What Didn't Work", hue: 'rose', icon: ThumbsDown },
  surprise: { label: 'Surprises', hue: 'amber', icon: Sparkles },
  improvement: { label: 'Improvements', hue: 'blue', icon: Wrench },
})
export const impacts = looksOf({
  high: { label: 'High impact', hue: 'rose' },
  medium: { label: 'Medium impact', hue: 'amber' },
  low: { label: 'Low impact', hue: 'muted' },
})

/** Something that the round taught. */
export interface RetroLesson {
  id: string
  title: string
  /**
   * Holds a key of RETRO_CATEGORIES. The type is a plain string, so the compiler doesn't catch an
   * unknown key.
   */
  category: string
  impact: string
  detail?: string
  nextRoundAction?: string
}

/**
 * Field keys must match the properties of RetroLesson, and the initial values must be keys of the
 * two look tables above.
 */
export const lessons = defineRegister({
  id: 'lesson',
  noun: 'lesson',
  icon: Lightbulb,
  hint: 'Write down what the round taught you, while you still know it.',
  records: roundEntries<RetroLesson>('lesson'),
  fields: [
    { key: 'title', label: 'Lesson', required: true, isWide: true },
    {
      key: 'category',
      label: 'Kind',
      kind: 'choice',
      choices: choicesOf(RETRO_CATEGORIES),
      initial: 'win',
    },
    {
      key: 'impact',
      label: 'Impact',
      kind: 'choice',
      choices: choicesOf(impacts),
      initial: 'medium',
    },
    { key: 'detail', label: 'What happened', kind: 'long' },
    { key: 'nextRoundAction', label: 'What to do in the next round', kind: 'long' },
  ],
})
