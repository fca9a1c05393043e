import { AudioLines, Vibrate, Volume2, VolumeOff } from 'lucide-react'
import { createSoundPlayer, type LauncherSound } from '#core/launcher/launcherSounds.ts'
import { Button } from '#core/ui/Button.tsx'
import { Slider } from '#core/ui/Slider.tsx'
import { SettingsCard, SettingsSectionHeader, SettingsSwitchRow } from '../parts/SettingsCard.tsx'
import type { ConfigPanelProps } from './panelProps.ts'

const sounds: [sound: LauncherSound, label: string][] = [
  ['hover', 'Hover Tick'],
  ['open', 'Open'],
  ['close', 'Close'],
  ['select', 'Select'],
]

export function FeedbackPanel({ config, updateConfig }: ConfigPanelProps) {
  const { feedbackConfig } = config
  const change = (part: Partial<typeof feedbackConfig>) =>
    updateConfig({ feedbackConfig: { ...feedbackConfig, ...part } })
  const play = createSoundPlayer(feedbackConfig)
  return (
    <>
      <SettingsCard>
        <SettingsSectionHeader
          icon={AudioLines}
          title="Sound Effects"
          description="Procedural audio feedback for interactions"
        />
        <SettingsSwitchRow
          icon={feedbackConfig.soundEnabled ? Volume2 : VolumeOff}
          label="Enable sounds"
          description="Hover tick, open swoosh, close pop"
          checked={feedbackConfig.soundEnabled}
          onCheckedChange={(soundEnabled) => change({ soundEnabled })}
        />
        {feedbackConfig.soundEnabled && (
          <>
            <div className="flex items-center gap-4">
              <span aria-hidden>Volume</span>
              <Slider
                aria-label="Volume"
                value={feedbackConfig.soundVolume}
                onValueChange={(soundVolume) => change({ soundVolume })}
                step={5}
                format={{ style: 'unit', unit: 'percent' }}
              />
            </div>
            <div className="flex flex-col gap-2">
              <p>Preview Sounds</p>
              <div className="flex flex-wrap gap-2">
                {sounds.map(([sound, label]) => (
                  <Button key={sound} variant="outline" size="sm" onClick={() => play(sound)}>
                    {label}
                  </Button>
                ))}
              </div>
            </div>
          </>
        )}
      </SettingsCard>
      <SettingsCard>
        <SettingsSwitchRow
          icon={Vibrate}
          label="Haptic feedback"
          description="Vibration on supported mobile devices"
          checked={feedbackConfig.hapticEnabled}
          onCheckedChange={(hapticEnabled) => change({ hapticEnabled })}
        />
      </SettingsCard>
    </>
  )
}
