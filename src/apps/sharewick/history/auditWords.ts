import { type LucideIcon, Pencil, Plus, Trash2 } from 'lucide-react'
import type { Tone } from '#core/ui/Badge.tsx'
import { capitalize } from '#lib/text.ts'
import type { EquityAuditEntry } from '../records/auditLog.ts'

interface ActionLook {
  label: string
  icon: LucideIcon
  tone: Tone
}

const changed: ActionLook = { label: 'Changed', icon: Pencil, tone: 'primary' }
const actions: Record<string, ActionLook> = {
  create: { label: 'Added', icon: Plus, tone: 'success' },
  update: changed,
  delete: { label: 'Removed', icon: Trash2, tone: 'destructive' },
}

export const actionLook = (action: string): ActionLook => actions[action] ?? changed

/** "share_class" as "Share class": entity types and column names as people read them. */
export function words(name: string): string {
  if (name === 'safe') return 'SAFE'
  return capitalize(name.replace(/_id$/, '').replaceAll('_', ' '))
}

/** Whoever made the change; the database itself makes some. */
export const performerOf = (entry: EquityAuditEntry): string =>
  entry.performer_name ||
  entry.performer_email ||
  (entry.performed_by ? 'A former member' : 'The system')
