/*
 * Turns a recording's status into a badge with a label and a tone.
 */
import { StatusBadge } from '#core/ui/Badge.tsx'

const words: Record<
  string,
  { label: string; tone: 'neutral' | 'primary' | 'success' | 'destructive' }
> = {
  uploaded: { label: 'Uploaded', tone: 'neutral' },
  processing: { label: 'Processing', tone: 'primary' },
  transcribing: { label: 'Transcribing', tone: 'primary' },
  analyzing: { label: 'Analyzing', tone: 'primary' },
  ready: { label: 'Ready', tone: 'success' },
  failed: { label: 'Not written down', tone: 'destructive' },
}

export const RecordingStatus = ({ status }: { status: string }) => {
  // A status without an entry is shown as it stands, in neutral: `queued` would read "queued"
  // instead of breaking the row.
  const { label, tone } = words[status] ?? { label: status, tone: 'neutral' as const }
  return <StatusBadge tone={tone}>{label}</StatusBadge>
}
