/*
 * Shows a form's state as a coloured badge.
 */
import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import type { FormView } from '../records/forms.ts'

const statuses: Record<string, { label: string; tone: Tone }> = {
  draft: { label: 'Draft', tone: 'neutral' },
  published: { label: 'Published', tone: 'success' },
  closed: { label: 'Closed', tone: 'warning' },
  full: { label: 'Full', tone: 'warning' },
  past: { label: 'Past its last day', tone: 'warning' },
}

/** Whether people can answer a form. */
export function FormStatus({
  form: { status, over },
}: {
  form: Pick<FormView, 'status' | 'over'>
}) {
  // `over` goes before the stored status: a published form whose `over` is `full` reads Full. A
  // status missing from the table is shown as it is, in neutral.
  const { label, tone } = statuses[over ?? status] ?? { label: status, tone: 'neutral' as const }
  return <StatusBadge tone={tone}>{label}</StatusBadge>
}
