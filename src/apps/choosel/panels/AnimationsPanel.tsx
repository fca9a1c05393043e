import { Film, SlidersHorizontal, Sparkles } from 'lucide-react'
import { transitionStyles } from '#core/launcher/launcherLook.ts'
import { namedOptions, OptionTiles } from '../parts/OptionTile.tsx'
import { SettingsCard, SettingsSectionHeader, SettingsSwitchRow } from '../parts/SettingsCard.tsx'
import { TransitionPreview } from '../parts/TransitionPreview.tsx'
import type { ConfigPanelProps } from './panelProps.ts'

export function AnimationsPanel({ config, updateConfig }: ConfigPanelProps) {
  const { animationConfig } = config
  const tune = (change: Partial<typeof animationConfig>) =>
    updateConfig({ animationConfig: { ...animationConfig, ...change } })
  return (
    <>
      <SettingsCard>
        <SettingsSectionHeader
          icon={Film}
          title="Transition Style"
          description="Animation when switching between apps"
        />
        <OptionTiles
          label="Transition Style"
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
      </SettingsCard>
      <SettingsCard>
        <SettingsSectionHeader
          icon={SlidersHorizontal}
          title="Animation Tuning"
          description="Fine-tune entrance and hover animations"
        />
        <OptionTiles
          label="Card Entrance Speed"
          showLabel
          value={animationConfig.staggerSpeed}
          onChange={(staggerSpeed) => tune({ staggerSpeed })}
          options={namedOptions('fast', 'normal', 'slow')}
        />
        <OptionTiles
          label="Hover Intensity"
          showLabel
          value={animationConfig.hoverIntensity}
          onChange={(hoverIntensity) => tune({ hoverIntensity })}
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
