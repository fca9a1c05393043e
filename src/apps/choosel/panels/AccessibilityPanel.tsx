import { ALargeSmall, Contrast, Focus, PersonStanding } from 'lucide-react'
import { labelClass } from '#core/launcher/launcherLook.ts'
import { ChoiceCard } from '../parts/ChoiceCard.tsx'
import { namedOptions } from '../parts/OptionTile.tsx'
import { SettingsCard, SettingsSwitchRow } from '../parts/SettingsCard.tsx'
import { type ConfigPanelProps, configGroup } from './configGroup.ts'

export function AccessibilityPanel(props: ConfigPanelProps) {
  const [accessibility, change] = configGroup(props, 'accessibilityConfig')
  return (
    <>
      <ChoiceCard
        icon={PersonStanding}
        title="Reduced Motion"
        description="Override system preference"
        value={accessibility.reducedMotion}
        onChange={(reducedMotion) => change({ reducedMotion })}
        options={[
          { value: 'system', label: 'System' },
          { value: 'always-on', label: 'Always On' },
          { value: 'always-off', label: 'Always Off' },
        ]}
      />
      <ChoiceCard
        icon={Focus}
        title="Focus Indicator"
        description="Keyboard navigation style"
        value={accessibility.focusIndicator}
        onChange={(focusIndicator) => change({ focusIndicator })}
        options={namedOptions('ring', 'underline', 'background')}
      />
      <SettingsCard>
        <SettingsSwitchRow
          icon={Contrast}
          label="High contrast mode"
          description="Thicker borders, stronger text contrast"
          checked={accessibility.highContrast}
          onCheckedChange={(highContrast) => change({ highContrast })}
        />
      </SettingsCard>
      <ChoiceCard
        icon={ALargeSmall}
        title="Label Font Size"
        description="Text size for card labels"
        value={accessibility.labelFontSize}
        onChange={(labelFontSize) => change({ labelFontSize })}
        options={namedOptions('small', 'normal', 'large').map(({ value, label }) => ({
          value,
          label: <span className={labelClass[value]}>{label}</span>,
        }))}
      />
    </>
  )
}
