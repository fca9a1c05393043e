/*
 * Shows a sequence's status as a translated badge, coloured through a table that needs an entry
 * for each status sequenceStatus can return.
 */
import { Badge } from '#core/ui/Badge.tsx'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import type { SequenceSummary } from './sequences.ts'

const tones = {
  active: 'success',
  paused: 'warning',
  draft: 'neutral',
  completed: 'primary',
} as const

export function SequenceStatusBadge({ status }: Pick<SequenceSummary, 'status'>) {
  const { t } = useMailLocale()
  return <Badge tone={tones[status]}>{t(`sequences.status.${status}`)}</Badge>
}
