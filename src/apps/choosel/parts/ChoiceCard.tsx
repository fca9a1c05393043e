import { OptionTiles, type OptionTilesProps } from './OptionTile.tsx'
import {
  SettingsCard,
  SettingsSectionHeader,
  type SettingsSectionHeaderProps,
} from './SettingsCard.tsx'

type ChoiceCardProps<Value extends string> = SettingsSectionHeaderProps &
  Omit<OptionTilesProps<Value>, 'label' | 'showLabel'>

/** A card for one setting with a few values. */
export function ChoiceCard<Value extends string>({
  icon,
  title,
  description,
  ...choice
}: ChoiceCardProps<Value>) {
  return (
    <SettingsCard>
      <SettingsSectionHeader icon={icon} title={title} description={description} />
      <OptionTiles label={title} {...choice} />
    </SettingsCard>
  )
}
