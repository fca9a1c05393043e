import { Blend, Droplets, Image, SunDim } from 'lucide-react'
import { backgroundStyles } from '#core/launcher/OverlayBackground.tsx'
import { ChoiceCard } from '../parts/ChoiceCard.tsx'
import { namedOptions } from '../parts/OptionTile.tsx'
import { PercentSlider } from '../parts/PercentSlider.tsx'
import { SettingsCard, SettingsSectionHeader, SettingsSwitchRow } from '../parts/SettingsCard.tsx'
import { type ConfigPanelProps, configGroup } from './configGroup.ts'

const styles = [
  ...namedOptions('solid', 'gradient', 'mesh', 'particle'),
  { value: 'blur-only' as const, label: 'Blur Only' },
]

export function BackgroundPanel(props: ConfigPanelProps) {
  const [background, change] = configGroup(props, 'backgroundConfig')
  return (
    <>
      <ChoiceCard
        icon={Image}
        title="Background Style"
        description="Visual effect for the fullscreen overlay"
        value={background.style}
        onChange={(style) => change({ style })}
        options={styles.map((style) => ({
          ...style,
          preview: () => (
            <span
              aria-hidden
              style={{ background: backgroundStyles[style.value] }}
              className="block h-10 w-full rounded-sm border"
            />
          ),
        }))}
        className="grid-cols-5"
      />
      <SettingsCard>
        <SettingsSectionHeader icon={Blend} title="Overlay Opacity" />
        <PercentSlider
          label="Opacity"
          value={background.overlayOpacity}
          onValueChange={(overlayOpacity) => change({ overlayOpacity })}
        />
      </SettingsCard>
      <ChoiceCard
        icon={Droplets}
        title="Backdrop Blur"
        value={background.backdropBlur}
        onChange={(backdropBlur) => change({ backdropBlur })}
        options={namedOptions('none', 'light', 'medium', 'heavy')}
        className="grid-cols-4"
      />
      <SettingsCard>
        <SettingsSwitchRow
          icon={SunDim}
          label="Accent glow"
          description="Soft radial glow behind the focused area"
          checked={background.accentGlow}
          onCheckedChange={(accentGlow) => change({ accentGlow })}
        />
      </SettingsCard>
    </>
  )
}
