/*
 * Draws the rows of the import card: its steps with their counters, the options to choose from,
 * and the entries of the log. `importSteps` sets the order, and the card turns the running step
 * into a position in it, against which each `ImportStepRow` places itself. Counters are read from
 * the status through `statsOf`, so the rows keep no state and change with each new status.
 */
import {
  CircleCheck,
  CircleDot,
  Columns3,
  Flag,
  Handshake,
  Info,
  type LucideIcon,
  Settings2,
  Users,
} from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { writeFigure } from '#core/ui/notation.ts'
import { Spinner } from '#core/ui/Spinner.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import { statsOf } from './pipedrive.ts'

/**
 * The order matters as much as the keys: a row counts as done when it stands before the current
 * one. The keys are compared with the `step` of the status, so renaming one here would stop it
 * from being found.
 */
export const importSteps = [
  { key: 'setup', label: 'Preparing workspace', icon: Settings2 },
  { key: 'stages', label: 'Importing stages', icon: Columns3 },
  { key: 'contacts', label: 'Importing contacts', icon: Users },
  { key: 'deals', label: 'Importing deals', icon: Handshake },
  { key: 'complete', label: 'Finalizing', icon: Flag },
] as const

/**
 * Stages have a single figure and other steps besides contacts and deals have none.
 */
const counterOf = (key: string, status: { sync_stats?: unknown } | undefined) => {
  const stats = statsOf(status)
  if (key === 'stages') return stats.stages_imported
  // Also narrows `key` for the type checker, so that the names put together below are known fields
  // of the stats.
  if (key !== 'contacts' && key !== 'deals') return undefined
  const [processed, total] = [stats[`${key}_processed`], stats[`${key}_total`]]
  // With 40 processed of 120 this gives `40/120`. When either figure is missing or 0 there is no
  // useful fraction, and the number of created records is used instead, which may be undefined
  // too.
  return processed && total ? `${processed}/${total}` : stats[`${key}_created`]
}

interface ImportStepRowProps {
  stepKey: string
  currentIndex: number
  status: { sync_stats?: unknown } | undefined
}

export function ImportStepRow({ stepKey, currentIndex, status }: ImportStepRowProps) {
  const index = importSteps.findIndex(({ key }) => key === stepKey)
  // A key that isn't in the list gives index -1 and thus no entry; the row then shows the key
  // itself and a neutral icon instead of failing.
  const { label = stepKey, icon: Icon = CircleDot } = importSteps[index] ?? {}
  const isDone = index < currentIndex
  const isCurrent = index === currentIndex
  // Waiting steps show no figure, even if the stats hold one from an earlier run. A counter of 0
  // is shown, as the test below is for undefined. The counter is also the element's `key`, so each
  // new value mounts a new span and plays the animation again.
  const counter = isDone || isCurrent ? counterOf(stepKey, status) : undefined
  return (
    <li
      aria-current={isCurrent ? 'step' : undefined}
      className={cn(
        'flex items-center gap-2.5 rounded-md px-2 py-1.5 text-muted-foreground transition-transform',
        isDone && 'opacity-60',
        isCurrent && 'translate-x-1 bg-primary-tint text-foreground',
      )}
    >
      {isDone ? (
        <CircleCheck aria-label="Done" className="size-4 animate-pop text-success" />
      ) : isCurrent ? (
        <Spinner />
      ) : (
        <span aria-hidden className="size-4 rounded-full border border-input" />
      )}
      <Icon aria-hidden className="size-4" />
      {label}
      {counter !== undefined && (
        <span key={counter} className="animate-pop font-mono text-xs tabular-nums">
          {counter}
        </span>
      )}
    </li>
  )
}

interface ImportOptionRowProps {
  icon: LucideIcon
  label: string
  description?: string
  /**
   * Left out, there is no badge; 0 is written as a figure.
   */
  count?: number
  checked: boolean
  onChange?: (checked: boolean) => void
  hint?: string
  /** Always part of the import. */
  forced?: boolean
}

/** A press anywhere on the row switches it. */
export const ImportOptionRow = (props: ImportOptionRowProps) => {
  // A forced row has its switch on and disabled whatever `checked` says, so it needs no
  // `onChange`. The `label` around everything is what passes a press on the text to the switch.
  const { icon: Icon, label, description, count, checked, onChange, hint, forced } = props
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the switch stands in it
    <label className="flex items-center gap-3 px-4 py-2.5">
      <Icon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
      <span className="min-w-0 flex-1">
        <span className="flex items-center gap-2 font-medium">
          {label}
          {count !== undefined && <Badge>{writeFigure(count)}</Badge>}
        </span>
        {description && <span className="block text-muted-foreground">{description}</span>}
        {hint && (
          <span className="flex items-center gap-1 text-primary text-xs">
            <Info aria-hidden className="size-3" />
            {hint}
          </span>
        )}
      </span>
      <Switch
        aria-label={label}
        checked={checked || forced === true}
        disabled={forced}
        onCheckedChange={(on) => onChange?.(on)}
      />
    </label>
  )
}

/**
 * Actions without an entry here get the `outline` tone, so a new kind of log entry still shows up
 * under its own name.
 */
const actionTones = { created: 'success', updated: 'primary', error: 'destructive' } as const

interface ImportLogRowProps {
  log: {
    action: string
    entity_type: string
    details: string
    pipedrive_id: string | null
    created_at: string
  }
}

/**
 * With empty details the row falls back to `pipedrive_id`, and shows nothing there if that is
 * null. Long details are cut off by the layout, with the full text in the `title`.
 */
export const ImportLogRow = ({ log }: ImportLogRowProps) => (
  <li className="flex items-center gap-2 px-4 py-1.5">
    <Badge tone={actionTones[log.action as keyof typeof actionTones] ?? 'outline'}>
      {log.action}
    </Badge>
    <span className="first-letter:uppercase">{log.entity_type}</span>
    <span className="min-w-0 flex-1 truncate text-muted-foreground" title={log.details}>
      {log.details || log.pipedrive_id}
    </span>
    <time dateTime={log.created_at} className="text-muted-foreground text-xs">
      {timeAgo(log.created_at, new Date())}
    </time>
  </li>
)
