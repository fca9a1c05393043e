import { ArrowDownUp, Star, Undo2 } from 'lucide-react'
import { sortOrders } from '#core/launcher/ViewMenu.tsx'
import { ChoiceCard } from '../parts/ChoiceCard.tsx'
import { SettingsCard, SettingsSwitchRow } from '../parts/SettingsCard.tsx'
import { type ConfigPanelProps, configGroup } from './configGroup.ts'

export function BehaviorPanel(props: ConfigPanelProps) {
  const [behavior, change] = configGroup(props, 'behaviorConfig')
  return (
    <>
      <ChoiceCard
        icon={ArrowDownUp}
        title="Order of Apps"
        description="A search always puts the best match first"
        value={behavior.sortOrder}
        onChange={(sortOrder) => change({ sortOrder })}
        options={sortOrders}
        className="grid-cols-4"
      />
      <SettingsCard>
        <SettingsSwitchRow
          icon={Star}
          label="Favorites row"
          description="Your favorite apps above all others"
          checked={behavior.showFavorites}
          onCheckedChange={(showFavorites) => change({ showFavorites })}
        />
        <SettingsSwitchRow
          icon={Undo2}
          label="Open where you left off"
          description="On the tab, folder or collection that you looked at last"
          checked={behavior.keepView}
          onCheckedChange={(keepView) => change({ keepView })}
        />
      </SettingsCard>
    </>
  )
}
