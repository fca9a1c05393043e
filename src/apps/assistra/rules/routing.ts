/*
 * Holds the wording and look of the ways to share tickets, and turns stored conditions into lists
 * of text that the card and the dialog can use directly.
 */
import { type LucideIcon, RotateCw, Scale } from 'lucide-react'
import type { Tone } from '#core/ui/Badge.tsx'
import { readList, readObject } from '#lib/read.ts'

export const strategies: Record<
  string,
  { label: string; hint: string; icon: LucideIcon; tone: Tone }
> = {
  round_robin: {
    label: 'In turns',
    hint: 'One after the other, each as many',
    icon: RotateCw,
    tone: 'primary',
  },
  least_busy: {
    label: 'Least busy',
    hint: 'Whoever has the fewest open tickets',
    icon: Scale,
    tone: 'success',
  },
}

export const conditionsOf = (stored: unknown) => {
  const { channel, priority, tags } = readObject(stored)
  // Makes each entry text, so that it can be compared with the channel and priority names.
  const texts = (value: unknown) => readList(value).map(String)
  return { channel: texts(channel), priority: texts(priority), tags: texts(tags) }
}
