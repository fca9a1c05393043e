import { Badge, type Tone } from '#core/ui/Badge.tsx'
import type { ArtifactCheck } from '#lib/banking/reconcile/archiveCheck.ts'

/** How one archived file stands. */
export function ArtifactBadge({ label, check }: { label: string; check: ArtifactCheck }) {
  const { present, ok, error, expected, actual } = check
  if (!present) return <Badge>{label} missing</Badge>
  if (ok) return <Badge tone="success">{label} ok</Badge>
  return (
    <span title={error ?? `expected ${expected ?? '—'} · actual ${actual ?? '—'}`}>
      <Badge tone="destructive">
        {label} {error ? 'error' : 'mismatch'}
      </Badge>
    </span>
  )
}

const tones: Record<string, Tone> = { ok: 'success', mismatch: 'destructive', missing: 'neutral' }

export const VerificationStatusBadge = ({ status }: { status: string }) => (
  <Badge tone={tones[status] ?? 'outline'}>{status}</Badge>
)
