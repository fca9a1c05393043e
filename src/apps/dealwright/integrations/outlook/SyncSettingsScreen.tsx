/*
 * Lets somebody choose how calendar conflicts are settled and how often a sync runs by itself.
 * Both values are read from sync.status and there is no local copy or save button: each change is
 * sent at once, and the shown choice follows the stored one.
 */
import { Card } from '#core/ui/Card.tsx'
import { RadioGroup } from '#core/ui/RadioGroup.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { readText } from '#lib/read.ts'
import { SectionFrame } from '../cards.tsx'
import type { OutlookScreenProps } from './useOutlookSync.ts'

/**
 * The values are what is stored under calendar_conflict_strategy, so renaming one would orphan
 * saved settings; labels and descriptions are free to change.
 */
export const calendarConflictStrategies = [
  { value: 'ask_me', label: 'Ask me', description: 'Show conflicts for manual review' },
  { value: 'outlook_wins', label: 'Outlook wins', description: 'Always keep Outlook version' },
  {
    value: 'dealwright_wins',
    label: 'Dealwright wins',
    description: 'Always keep Dealwright version',
  },
]

/**
 * The literal types let a chosen value pass to updateSettings, which accepts these three and not
 * any text.
 */
export const autoSyncIntervals = [
  { value: 'manual' as const, label: 'Manual only' },
  { value: 'hourly' as const, label: 'Every hour' },
  { value: 'daily' as const, label: 'Daily' },
]

/**
 * The strategy is one key within the settings object, so the other keys are spread in and sent
 * along with it. The interval is a field of its own and travels alone. Where no strategy is
 * stored, 'ask_me' is the fallback.
 */
export function SyncSettingsScreen({ sync, onBack }: OutlookScreenProps) {
  const { settings, auto_sync_interval } = sync.status
  // Looking the stored value up narrows it to a known interval. Null, undefined or an unknown text
  // finds nothing, and the control shows 'manual'.
  const interval = autoSyncIntervals.find(({ value }) => value === auto_sync_interval)
  return (
    <SectionFrame
      title="Sync Settings"
      description="Configure conflict handling and auto-sync"
      onBack={onBack}
    >
      <Card className="flex flex-col gap-3">
        <div>
          <h3 className="font-medium">Calendar Conflict Strategy</h3>
          <p className="text-muted-foreground">
            When the same event is modified in both Outlook and Dealwright
          </p>
        </div>
        <RadioGroup
          aria-label="Calendar Conflict Strategy"
          options={calendarConflictStrategies}
          value={readText(settings.calendar_conflict_strategy, 'ask_me')}
          onValueChange={(calendar_conflict_strategy) =>
            void sync.updateSettings({ settings: { ...settings, calendar_conflict_strategy } })
          }
        />
      </Card>
      <Card className="flex flex-col gap-3">
        <div>
          <h3 className="font-medium">Auto-Sync Schedule</h3>
          <p className="text-muted-foreground">Automatically sync in the background</p>
        </div>
        <SegmentedControl
          label="Auto-Sync Schedule"
          options={autoSyncIntervals}
          value={interval?.value ?? 'manual'}
          onValueChange={(value) => void sync.updateSettings({ auto_sync_interval: value })}
        />
      </Card>
    </SectionFrame>
  )
}
