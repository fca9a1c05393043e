/*
 * Offers the snooze presets in a TimeMenu and hands the chosen time to the caller, opening from a
 * clock button if no trigger is given.
 */
import { Clock } from 'lucide-react'
import type { ReactElement } from 'react'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { type SnoozePreset, snoozePresets } from './snoozeTimes.ts'
import { TimeMenu } from './TimeMenu.tsx'

/** Puts threads off until a time. */
export function SnoozeMenu({
  onSnooze,
  trigger,
}: {
  onSnooze: (time: Date) => void
  trigger?: ReactElement
}) {
  const { t } = useMailLocale()
  // Without `hasHour`, a day picked in the calendar means nine in the morning of that day.
  return (
    <TimeMenu
      trigger={
        trigger ?? <IconButton variant="ghost" icon={Clock} label={t('snoozeMenu.trigger')} />
      }
      heading={t('snoozeMenu.heading')}
      presets={snoozePresets}
      labelOf={(id) => `snoozeMenu.${id as SnoozePreset}`}
      onChoose={onSnooze}
    />
  )
}
