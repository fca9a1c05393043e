/*
 * Shows the mailbox's overall health score in a coloured pill that the parent makes clickable. The
 * score comes from demoHealth or healthQuery, and bandOf turns it into one of three names: 80
 * gives success, 79 and 50 give warning, 49 gives destructive.
 */
import { useQuery } from '@tanstack/react-query'
import { HeartPulse } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { demoHealth } from '../demo/demoFigures.ts'
import { useMailAccounts } from '../records/accounts.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { healthQuery } from './figures.ts'

/** A score's colour: in good shape, so so, or in need of a hand. */
export const bandOf = (score: number) =>
  score >= 80 ? 'success' : score >= 50 ? 'warning' : 'destructive'

/**
 * Keyed by what bandOf returns. MailAnalytics builds CSS variable names such as --success from the
 * same three words, so renaming one means changing it there too.
 */
const tints = {
  success: 'bg-success-tint text-success',
  warning: 'bg-warning-tint text-warning',
  destructive: 'bg-destructive-tint text-destructive',
}

/** How the inbox stands, in one figure. */
export function InboxHealthBadge({ onClick }: { onClick: () => void }) {
  const { t } = useMailLocale()
  const { accountId, isOwn, demoMode } = useMailAccounts()
  const stored = useQuery(healthQuery(isOwn ? accountId : null))
  const overall = demoMode ? demoHealth().overall : stored.data?.overall
  // Without an own mailbox there is no score to show, unless demo mode supplies one.
  if (!isOwn && !demoMode) return null
  // Tests for undefined and not for falsy, so a real score of 0 is written as "0" and the dots
  // stand only for a score that isn't there.
  const label = overall === undefined ? '…' : String(overall)
  return (
    <Tooltip
      side="bottom"
      content={demoMode ? t('health.tooltipDemo') : t('health.tooltipScore', { score: label })}
    >
      <button
        type="button"
        aria-label={t('health.badgeAria', { label })}
        onClick={onClick}
        className={cn(
          'inline-flex h-7 items-center gap-1.5 rounded-full px-3 font-medium tabular-nums transition-transform hover:scale-104 active:scale-97',
          tints[bandOf(overall ?? 0)],
        )}
      >
        <HeartPulse aria-hidden className="size-4" />
        {label}
      </button>
    </Tooltip>
  )
}
