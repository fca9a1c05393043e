/*
 * Gives each kind and weight of an act its words and colours. The audit page reads these tables
 * twice, by key for the rows and as a list for its filters, so a label changed here changes in
 * both places.
 */
import {
  BriefcaseBusiness,
  FileText,
  KeyRound,
  type LucideIcon,
  ReceiptText,
  ShieldCheck,
  Sparkles,
  UserRound,
  Workflow,
} from 'lucide-react'
import type { Tone } from '#core/ui/Badge.tsx'
import type { AuditEntity, AuditSeverity } from './legalActs.ts'

interface EntityLook {
  label: string
  icon: LucideIcon
  /** Ink and ground of its tile. */
  tile: string
}

/**
 * The `Record` type demands an entry for every `AuditEntity`, so a new kind doesn't compile until
 * it has a look. The order of the entries is the order of the choices in the filter.
 */
export const auditEntities: Readonly<Record<AuditEntity, EntityLook>> = {
  document: {
    label: 'Documents',
    icon: FileText,
    tile: 'bg-blue-500/10 text-blue-700 dark:text-blue-300',
  },
  matter: {
    label: 'Matters',
    icon: BriefcaseBusiness,
    tile: 'bg-teal-500/10 text-teal-700 dark:text-teal-300',
  },
  billing: {
    label: 'Billing',
    icon: ReceiptText,
    tile: 'bg-amber-500/10 text-amber-700 dark:text-amber-300',
  },
  ai: {
    label: 'AI',
    icon: Sparkles,
    tile: 'bg-emerald-500/10 text-emerald-700 dark:text-emerald-300',
  },
  auth: {
    label: 'Sign-ins',
    icon: KeyRound,
    tile: 'bg-purple-500/10 text-purple-700 dark:text-purple-300',
  },
  user: {
    label: 'Communication',
    icon: UserRound,
    tile: 'bg-indigo-500/10 text-indigo-700 dark:text-indigo-300',
  },
  compliance: {
    label: 'Compliance',
    icon: ShieldCheck,
    tile: 'bg-red-500/10 text-red-700 dark:text-red-300',
  },
  system: { label: 'System', icon: Workflow, tile: 'bg-accent text-muted-foreground' },
}

/**
 * The keys are what acts carry, the tones are the badge's own names, and they differ: 'critical'
 * is drawn as 'destructive'.
 */
export const auditSeverities: Readonly<Record<AuditSeverity, { label: string; tone: Tone }>> = {
  info: { label: 'Info', tone: 'neutral' },
  warning: { label: 'Warning', tone: 'warning' },
  critical: { label: 'Critical', tone: 'destructive' },
}
