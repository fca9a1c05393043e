import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import { localToday } from '#lib/day.ts'
import { readSettings } from '#lib/forms/form.ts'
import type { FormView } from '../records/forms.ts'

const statuses: Record<string, { label: string; tone: Tone }> = {
  draft: { label: 'Draft', tone: 'neutral' },
  published: { label: 'Published', tone: 'success' },
  closed: { label: 'Closed', tone: 'warning' },
}

interface FormStatusProps {
  form: Pick<FormView, 'status' | 'settings' | 'isOver'>
}

/** Whether people can answer a form; of a published one that nobody can, why. */
export function FormStatus({ form: { status, settings, isOver } }: FormStatusProps) {
  if (isOver && status === 'published') {
    const { closesOn } = readSettings(settings)
    const isPast = closesOn !== undefined && closesOn < localToday()
    return <StatusBadge tone="warning">{isPast ? 'Past its last day' : 'Full'}</StatusBadge>
  }
  const { label, tone } = statuses[status] ?? { label: status, tone: 'neutral' as const }
  return <StatusBadge tone={tone}>{label}</StatusBadge>
}
