import { AlignLeft, Hash, LayoutGrid } from 'lucide-react'
import type { AppLauncherState } from '#core/launcher/AppLauncherProvider.tsx'
import { cn } from '#core/ui/cn.ts'
import { ChoiceCard } from '../parts/ChoiceCard.tsx'
import { namedOptions } from '../parts/OptionTile.tsx'
import { SettingsCard, SettingsSwitchRow } from '../parts/SettingsCard.tsx'
import { type ConfigPanelProps, configGroup } from './configGroup.ts'

const cardSketch = { compact: 'h-3 w-12', normal: 'h-5 w-16', large: 'h-9 w-9' }

interface AppearancePanelProps extends ConfigPanelProps {
  categoryCounts: AppLauncherState['categoryCounts']
}

export function AppearancePanel(props: AppearancePanelProps) {
  const { config, updateConfig, categoryCounts } = props
  const [card, change] = configGroup(props, 'cardStyle')
  return (
    <>
      <ChoiceCard
        icon={LayoutGrid}
        title="Card Size"
        description="How much room each app takes"
        value={card.size}
        onChange={(size) => change({ size })}
        options={namedOptions('compact', 'normal', 'large').map((size) => ({
          ...size,
          preview: () => (
            <span aria-hidden className="flex h-10 items-center gap-1">
              <span className={cn('rounded-sm border bg-card', cardSketch[size.value])} />
              <span className={cn('rounded-sm border bg-card', cardSketch[size.value])} />
            </span>
          ),
        }))}
      />
      <SettingsCard>
        <SettingsSwitchRow
          icon={AlignLeft}
          label="Descriptions"
          description="One line below the name on normal and large cards"
          checked={card.showDescriptions}
          onCheckedChange={(showDescriptions) => change({ showDescriptions })}
        />
        <SettingsSwitchRow
          icon={Hash}
          label="Numbers on tabs"
          description={`How many apps each tab holds: ${categoryCounts.all} in All`}
          checked={config.showTabCounts}
          onCheckedChange={(showTabCounts) => updateConfig({ showTabCounts })}
        />
      </SettingsCard>
    </>
  )
}
