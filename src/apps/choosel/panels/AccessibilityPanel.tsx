import { ALargeSmall, Contrast, Focus, PersonStanding } from 'lucide-react'
import { labelClass } from '#core/launcher/launcherLook.ts'
import { namedOptions, OptionTiles } from '../parts/OptionTile.tsx'
import { SettingsCard, SettingsSectionHeader, SettingsSwitchRow } from '../parts/SettingsCard.tsx'
import type { ConfigPanelProps } from './panelProps.ts'

export function AccessibilityPanel({ config, updateConfig }: ConfigPanelProps) {
  const { accessibilityConfig } = config
  const change = (part: Partial<typeof accessibilityConfig>) =>
    updateConfig({ accessibilityConfig: { ...accessibilityConfig, ...part } })
  return (
    <>
      <SettingsCard>
        <SettingsSectionHeader
          icon={PersonStanding}
          title="Reduced Motion"
          description="Override system preference"
        />
        <OptionTiles
          label="Reduced Motion"
          value={accessibilityConfig.reducedMotion}
          onChange={(reducedMotion) => change({ reducedMotion })}
          options={[
            { value: 'system', label: 'System' },
            { value: 'always-on', label: 'Always On' },
            { value: 'always-off', label: 'Always Off' },
          ]}
        />
      </SettingsCard>
      <SettingsCard>
        <SettingsSectionHeader
          icon={Focus}
          title="Focus Indicator"
          description="Keyboard navigation style"
        />
        <OptionTiles
          label="Focus Indicator"
          value={accessibilityConfig.focusIndicator}
          onChange={(focusIndicator) => change({ focusIndicator })}
          options={namedOptions('ring', 'underline', 'background')}
        />
      </SettingsCard>
      <SettingsCard>
        <SettingsSwitchRow
          icon={Contrast}
          label="High contrast mode"
          description="Thicker borders, stronger text contrast"
          checked={accessibilityConfig.highContrast}
          onCheckedChange={(highContrast) => change({ highContrast })}
        />
      </SettingsCard>
      <SettingsCard>
        <SettingsSectionHeader
          icon={ALargeSmall}
          title="Label Font Size"
          description="Text size for card labels"
        />
        <OptionTiles
          label="Label Font Size"
          value={accessibilityConfig.labelFontSize}
          onChange={(labelFontSize) => change({ labelFontSize })}
          options={namedOptions('small', 'normal', 'large').map(({ value, label }) => ({
            value,
            label: <span className={labelClass[value]}>{label}</span>,
          }))}
        />
      </SettingsCard>
    </>
  )
}
