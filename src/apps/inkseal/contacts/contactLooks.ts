import { writeDate } from '#core/ui/dayText.ts'

/** The first letters of the first and last name, or the first two of a single one, as they are written. */
export function contactInitials(name: string): string {
  const words = name.split(/\s+/).filter(Boolean)
  const [first = '', last] = [words[0], words.length > 1 ? words.at(-1) : undefined]
  return last ? ([...first][0] ?? '') + ([...last][0] ?? '') : [...first].slice(0, 2).join('')
}

export const formatContactDate = (time: string | null | undefined): string =>
  time ? writeDate(time) : '—'

/** The colour of known tags; any other is drawn muted. */
export const CONTACT_TAG_STYLES: Record<string, string> = {
  investor: 'border-emerald-500/40 text-emerald-700 dark:text-emerald-300',
  vip: 'border-amber-500/40 text-amber-700 dark:text-amber-300',
  legal: 'border-indigo-500/40 text-indigo-700 dark:text-indigo-300',
  hr: 'border-violet-500/40 text-violet-700 dark:text-violet-300',
  partnership: 'border-cyan-500/40 text-cyan-700 dark:text-cyan-300',
  compliance: 'border-rose-500/40 text-rose-700 dark:text-rose-300',
  internal: 'border-blue-500/40 text-blue-700 dark:text-blue-300',
  'real-estate': 'border-orange-500/40 text-orange-700 dark:text-orange-300',
}
