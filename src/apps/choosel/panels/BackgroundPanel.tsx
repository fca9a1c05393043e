import { Blend, Droplets, Image, SunDim } from 'lucide-react'
import { backgroundStyles } from '#core/launcher/OverlayBackground.tsx'
import { Slider } from '#core/ui/Slider.tsx'
import { namedOptions, OptionTiles } from '../parts/OptionTile.tsx'
import { SettingsCard, SettingsSectionHeader, SettingsSwitchRow } from '../parts/SettingsCard.tsx'
import type { ConfigPanelProps } from './panelProps.ts'

const styles = [
  ...namedOptions('solid', 'gradient', 'mesh', 'particle'),
  { value: 'blur-only' as const, label: 'Blur Only' },
]

export function BackgroundPanel({ config, updateConfig }: ConfigPanelProps) {
  const { backgroundConfig } = config
  const change = (part: Partial<typeof backgroundConfig>) =>
    updateConfig({ backgroundConfig: { ...backgroundConfig, ...part } })
  return (
    <>
      <SettingsCard>
        <SettingsSectionHeader
          icon={Image}
          title="Background Style"
          description="Visual effect for the fullscreen overlay"
        />
        <OptionTiles
          label="Background Style"
          value={backgroundConfig.style}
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
      </SettingsCard>
      <SettingsCard>
        <SettingsSectionHeader icon={Blend} title="Overlay Opacity" />
        <div className="flex items-center gap-4">
          <span aria-hidden>Opacity</span>
          <Slider
            aria-label="Opacity"
            value={backgroundConfig.overlayOpacity}
            onValueChange={(overlayOpacity) => change({ overlayOpacity })}
            step={5}
            format={{ style: 'unit', unit: 'percent' }}
          />
        </div>
      </SettingsCard>
      <SettingsCard>
        <SettingsSectionHeader icon={Droplets} title="Backdrop Blur" />
        <OptionTiles
          label="Backdrop Blur"
          value={backgroundConfig.backdropBlur}
          onChange={(backdropBlur) => change({ backdropBlur })}
          options={namedOptions('none', 'light', 'medium', 'heavy')}
          className="grid-cols-4"
        />
      </SettingsCard>
      <SettingsCard>
        <SettingsSwitchRow
          icon={SunDim}
          label="Accent glow"
          description="Soft radial glow behind the focused area"
          checked={backgroundConfig.accentGlow}
          onCheckedChange={(accentGlow) => change({ accentGlow })}
        />
      </SettingsCard>
    </>
  )
}
