/*
 * Sets the label and colour of each employment status, and builds the choices of status and type
 * for forms.
 */
import type { Tone } from '#core/ui/Badge.tsx'
import { wordsOf } from '../records/module.ts'

/** Green, amber, blue, red and grey, wherever a status shows. */
export const employmentStatuses: Record<string, { label: string; tone: Tone }> = {
  active: { label: 'Active', tone: 'success' },
  on_leave: { label: 'On leave', tone: 'warning' },
  probation: { label: 'Probation', tone: 'primary' },
  terminated: { label: 'Terminated', tone: 'destructive' },
  resigned: { label: 'Resigned', tone: 'neutral' },
}

/**
 * The two statuses that `hasLeft` looks for aren't offered here. The `!` holds as long as each
 * word is a key above.
 */
export const workingStatuses = ['active', 'probation', 'on_leave'].map((value) => ({
  value,
  label: employmentStatuses[value]!.label,
}))

export const employmentTypes = ['full_time', 'part_time', 'contract', 'intern', 'freelance'].map(
  (value) => ({ value, label: wordsOf(value) }),
)
