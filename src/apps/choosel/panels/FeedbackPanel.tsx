import { AudioLines, Vibrate, Volume2, VolumeOff } from 'lucide-react'
import { createSoundPlayer, type LauncherSound } from '#core/launcher/launcherSounds.ts'
import { Button } from '#core/ui/Button.tsx'
import { PercentSlider } from '../parts/PercentSlider.tsx'
import { SettingsCard, SettingsSectionHeader, SettingsSwitchRow } from '../parts/SettingsCard.tsx'
import { type ConfigPanelProps, configGroup } from './configGroup.ts'

const sounds: [sound: LauncherSound, label: string][] = [
  ['hover', 'Hover Tick'],
  ['open', 'Open'],
  ['close', 'Close'],
  ['select', 'Select'],
]

export function FeedbackPanel(props: ConfigPanelProps) {
  const [feedback, change] = configGroup(props, 'feedbackConfig')
  const play = createSoundPlayer(feedback)
  return (
    <>
      <SettingsCard>
        <SettingsSectionHeader
          icon={AudioLines}
          title="Sound Effects"
          description="Procedural audio feedback for interactions"
        />
        <SettingsSwitchRow
          icon={feedback.soundEnabled ? Volume2 : VolumeOff}
          label="Enable sounds"
          description="Hover tick, open swoosh, close pop"
          checked={feedback.soundEnabled}
          onCheckedChange={(soundEnabled) => change({ soundEnabled })}
        />
        {feedback.soundEnabled && (
          <>
            <PercentSlider
              label="Volume"
              value={feedback.soundVolume}
              onValueChange={(soundVolume) => change({ soundVolume })}
            />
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
          checked={feedback.hapticEnabled}
          onCheckedChange={(hapticEnabled) => change({ hapticEnabled })}
        />
      </SettingsCard>
    </>
  )
}
