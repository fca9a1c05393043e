/*
 * Lays out the practice's settings in four lists. Text settings are stored by `SettingText` when
 * the writer leaves the field, after `tidy` has put them in shape; the mail switch stores at once.
 * Reminder days are read as numbers of up to three digits, made unique and sorted downwards, so
 * "0, 7 and 07, 1" becomes "7, 1, 0". Hours keep the first number only: "38 or 40" gives 38, and
 * text without digits gives 40.
 */
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { JurivaSettingToggle } from './JurivaSettingToggle.tsx'
import { SettingText } from './SettingText.tsx'
import { usePracticeSettings } from './usePracticeSettings.ts'

/** "7, 1, 0" out of whatever somebody typed; each number once, the earliest reminder first. */
const tidyDays = (text: string): string =>
  [...new Set((text.match(/\d{1,3}/g) ?? []).map(Number))].sort((a, b) => b - a).join(', ')

/** How the practice numbers, reminds, and is known to its clients. */
export default function JurivaSettings() {
  // Used here for the mail switch alone, as each `SettingText` calls the hook itself. A setting
  // that is not exactly `true` shows as off.
  const { getSetting, setSetting, canChange } = usePracticeSettings()
  const { currentWorkspace } = useWorkspace()
  return (
    <>
      <SettingList title="Matters">
        <SettingText
          name="matters.prefix"
          label="Begin of matter numbers"
          help="Year, month and a running number follow it. What is numbered already stays."
        />
      </SettingList>
      <SettingList title="Hours">
        <SettingText
          name="hours.week"
          label="Hours in a week"
          help="What the overview measures everybody’s load by"
          tidy={(text) => text.match(/\d{1,3}/)?.[0] ?? '40'}
        />
      </SettingList>
      <SettingList title="Reminders">
        <SettingText
          name="reminders.days"
          label="Days before a date"
          help="At seven in the morning where the court is. 0 is the day itself."
          placeholder="None"
          tidy={tidyDays}
        />
        <JurivaSettingToggle
          label="By mail as well"
          description="Dates, conflicts and messages that nobody has read after three minutes"
          checked={getSetting('reminders.mail') === true}
          disabled={!canChange}
          onChange={(isOn) => void setSetting('reminders.mail', isOn)}
        />
      </SettingList>
      <SettingList title="Client page">
        <SettingText
          name="portal.name"
          label="Name of the practice"
          help="Stands on the page of clients, and in the letters to them"
          placeholder={currentWorkspace?.name}
        />
      </SettingList>
    </>
  )
}
