/*
 * Judges a section by its status and its optional start and end against a moment that the caller
 * passes in. The yes-or-no answer and the label use the same limits: a section is shown exactly
 * when its label begins with "Published".
 */
import type { Tone } from '#core/ui/Badge.tsx'
import type { Section } from '../records/sections.ts'

type Scheduled = Pick<Section, 'status' | 'has_changes' | 'publish_at' | 'expire_at'>

/** Whether visitors find a section on its page. */
export const isShown = (
  { status, publish_at, expire_at }: Omit<Scheduled, 'has_changes'>,
  now: number,
) =>
  status === 'published' &&
  !(publish_at && Date.parse(publish_at) > now) &&
  !(expire_at && Date.parse(expire_at) <= now)

/** What visitors see of a section at this moment, in words. */
export function sectionState(section: Scheduled, now: number): { label: string; tone: Tone } {
  const { status, has_changes, publish_at, expire_at } = section
  if (status !== 'published') return { label: 'Draft', tone: 'neutral' }
  // Checked before the start, so a section whose end has passed reads "Expired" even if its start
  // is still ahead. At the very moment of expire_at it is already gone.
  if (expire_at && Date.parse(expire_at) <= now) return { label: 'Expired', tone: 'warning' }
  if (publish_at && Date.parse(publish_at) > now) return { label: 'Scheduled', tone: 'primary' }
  return has_changes
    ? { label: 'Published, with changes', tone: 'warning' }
    : { label: 'Published', tone: 'success' }
}
