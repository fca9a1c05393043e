import { ArrowDownUp, Star, Undo2 } from 'lucide-react'
import { sortOrders } from '#core/launcher/ViewMenu.tsx'
import { OptionTiles } from '../parts/OptionTile.tsx'
import { SettingsCard, SettingsSectionHeader, SettingsSwitchRow } from '../parts/SettingsCard.tsx'
import type { ConfigPanelProps } from './panelProps.ts'

export function BehaviorPanel({ config, updateConfig }: ConfigPanelProps) {
  const { behaviorConfig } = config
  const change = (part: Partial<typeof behaviorConfig>) =>
    updateConfig({ behaviorConfig: { ...behaviorConfig, ...part } })
  return (
    <>
      <SettingsCard>
        <SettingsSectionHeader
          icon={ArrowDownUp}
          title="Order of Apps"
          description="A search always puts the best match first"
        />
        <OptionTiles
          label="Order of Apps"
          value={behaviorConfig.sortOrder}
          onChange={(sortOrder) => change({ sortOrder })}
          options={sortOrders}
          className="grid-cols-4"
        />
      </SettingsCard>
      <SettingsCard>
        <SettingsSwitchRow
          icon={Star}
          label="Favorites row"
          description="Your favorite apps above all others"
          checked={behaviorConfig.showFavorites}
          onCheckedChange={(showFavorites) => change({ showFavorites })}
        />
        <SettingsSwitchRow
          icon={Undo2}
          label="Open where you left off"
          description="On the tab, folder or collection that you looked at last"
          checked={behaviorConfig.keepView}
          onCheckedChange={(keepView) => change({ keepView })}
        />
      </SettingsCard>
    </>
  )
}
