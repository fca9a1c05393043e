import { Film, SlidersHorizontal, Sparkles } from 'lucide-react'
import { transitionStyles } from '#core/launcher/launcherLook.ts'
import { ChoiceCard } from '../parts/ChoiceCard.tsx'
import { namedOptions, OptionTiles } from '../parts/OptionTile.tsx'
import { SettingsCard, SettingsSectionHeader, SettingsSwitchRow } from '../parts/SettingsCard.tsx'
import { TransitionPreview } from '../parts/TransitionPreview.tsx'
import { type ConfigPanelProps, configGroup } from './configGroup.ts'

export function AnimationsPanel(props: ConfigPanelProps) {
  const { config, updateConfig } = props
  const [animation, change] = configGroup(props, 'animationConfig')
  return (
    <>
      <ChoiceCard
        icon={Film}
        title="Transition Style"
        description="Animation when switching between apps"
        value={config.transitionStyle}
        onChange={(transitionStyle) => updateConfig({ transitionStyle })}
        options={transitionStyles.map(({ id, name, description }) => ({
          value: id,
          label: name,
          description,
          preview: (active) => <TransitionPreview id={id} playing={active} />,
        }))}
        className="grid-cols-4"
      />
      <SettingsCard>
        <SettingsSectionHeader
          icon={SlidersHorizontal}
          title="Animation Tuning"
          description="Fine-tune entrance and hover animations"
        />
        <OptionTiles
          label="Card Entrance Speed"
          showLabel
          value={animation.staggerSpeed}
          onChange={(staggerSpeed) => change({ staggerSpeed })}
          options={namedOptions('fast', 'normal', 'slow')}
        />
        <OptionTiles
          label="Hover Intensity"
          showLabel
          value={animation.hoverIntensity}
          onChange={(hoverIntensity) => change({ hoverIntensity })}
          options={namedOptions('subtle', 'normal', 'playful')}
        />
      </SettingsCard>
      <SettingsCard>
        <SettingsSwitchRow
          icon={Sparkles}
          label="Enable all animations"
          description="Respects system reduced-motion preference"
          checked={config.animationsEnabled}
          onCheckedChange={(animationsEnabled) => updateConfig({ animationsEnabled })}
        />
      </SettingsCard>
    </>
  )
}
